/** Marks a text, or a table of texts, that is looked up in the language packs where it is shown. */
export const txt = <const T>(text: T): T => text

/** Marks a text, or a table of texts, that people see as it stands, whatever language they chose. */
export const asWritten = <const T>(text: T): T => text
