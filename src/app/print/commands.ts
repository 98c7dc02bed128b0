/** Commands for receipt printers are sent as Base64, like the printouts. */
const inBase64 = (...bytes: number[]) => btoa(String.fromCharCode(...bytes))

/**
 * If an earlier printout broke off within a command, the printer takes what follows as the rest of it. No command is longer
 * than these zeros, which are otherwise ignored.
 */
const zeros = Array<number>(32).fill(0)
/** Resets what an earlier printout may have set, such as large letters, and switches to Chinese text. */
const resetPrinter = [0x1b, 0x40, 0x1c, 0x26]

/** Begins each receipt. The line break keeps it apart from a line that broke off. */
export const receiptStart = inBase64(...zeros, 0x0a, ...resetPrinter)

/** Begins each label. `lineHeight` is in dots. */
export const labelStartCommand = (lineHeight: number) => inBase64(...zeros, ...resetPrinter, 0x1b, 0x33, lineHeight)

/** Moves the paper on, by 255 dots at most. */
export const feedPaperCommand = (dots: number) => inBase64(0x1b, 0x4a, dots)
