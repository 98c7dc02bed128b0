/** Marks a text of a table that is looked up in the language packs where it is shown. */
export const txt = <T extends string>(text: T): T => text

/** Marks a text that people see as it stands, whatever language they chose. */
export const asWritten = <T extends string>(text: T): T => text
