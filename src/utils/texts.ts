export const substring = (text: string | undefined, from: number, to?: number) => text?.substring(from, to) ?? ''

/** Removes one comma at the end of a text. */
export const removeComma = (text?: string) => text?.replace(/[,，]$/, '') ?? ''
