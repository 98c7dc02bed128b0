export const substring = (text: string | undefined, from: number, to?: number) => text?.substring(from, to) ?? ''

/** Cuts a long text after so many characters and marks the cut. */
export const textOverflow = <T extends string | undefined>(text: T, length: number) =>
  text && text.length > length ? `${text.slice(0, length)}...` : text

/** Takes off one comma at the end of a joined list. */
export const removeComma = (text?: string) => text?.replace(/[,，]$/, '') ?? ''
