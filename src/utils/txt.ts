/** Marks a text, or a table of texts, that is looked up in the language packs where it is shown. */
export const txt = <T extends string | object>(text: T): T => text

/** Marks what stays as it is in every language: what is printed, drawn or sent for others, names, and what is only compared. */
export const asWritten = <T extends string | object>(text: T): T => text
