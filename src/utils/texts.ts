export const substring = (text: string | undefined, from: number, to?: number) => text?.substring(from, to) ?? ''

/** Takes off one comma at the end of a joined list. */
export const removeComma = (text?: string) => text?.replace(/[,，]$/, '') ?? ''
