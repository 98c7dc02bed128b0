/** Marks a text, or all texts in a table, for translation where it is shown. Returns it unchanged. */
export const txt = <T extends string | object>(textToTranslate: T): T => textToTranslate

/** Marks a text that is never translated: a name, a text that is printed, drawn or sent to others, or one that is only compared. */
export const asWritten = <T extends string | object>(untranslatedText: T): T => untranslatedText
