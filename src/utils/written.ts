/** Marks a text, or a table of texts, that is looked up in the language packs where it is shown. */
export const txt = <T extends string | object>(text: T): T => text

/** Marks texts that people see as they stand, whatever language they chose, or that are only compared. */
export const asWritten = <T extends string | object>(text: T): T => text
