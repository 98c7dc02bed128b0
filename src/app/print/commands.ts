/** Commands for receipt printers, in the Base64 in which printouts travel. */
const inBase64 = (...bytes: number[]) => btoa(String.fromCharCode(...bytes))

/** A command that was cut takes what follows for its own: none is longer than this. A printer that waits for none passes over zeros. */
const zeros = Array<number>(32).fill(0)
/** Whatever else an earlier printout has left ends here, such as large letters; text is Chinese. */
const resetPrinter = [0x1b, 0x40, 0x1c, 0x26]

/** What a receipt begins with. It never continues a line that broke off. */
export const receiptStart = inBase64(...zeros, 0x0a, ...resetPrinter)

/** What a label begins with. The height of its lines is in dots. */
export const labelStart = (lineHeight: number) => inBase64(...zeros, ...resetPrinter, 0x1b, 0x33, lineHeight)

/** Feeds so many dots, 255 at most. */
export const feed = (dots: number) => inBase64(0x1b, 0x4a, dots)
