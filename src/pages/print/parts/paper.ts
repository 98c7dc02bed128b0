import { printedWidth } from '#src/app/print/printableText.ts'
import { sum } from '#src/utils/compute.ts'

/** How many spaces centre a text, by its length. Longer texts use the last number. */
type SpaceCounts = readonly number[]

interface Paper {
  /** Characters in a line. A Chinese character takes the width of two. */
  width: number
  /** How many Chinese characters of a product's name fit next to its quantity and price. The rest follows on the next line. */
  nameLength: number
  shopName: SpaceCounts
  orderType: SpaceCounts
  footer: SpaceCounts
  /** Widths of the columns before the amount, in characters. */
  columns: { name: number, quantity: number, price: number }
  /** Spaces before the total quantity, and before the total amount. */
  totals: readonly [number, number]
}

/** By the phone's setting `pageSizeType`: 1 = 58 mm, 2 = 80 mm. */
export const papers: Record<'1' | '2', Paper> = {
  1: {
    width: 32,
    nameLength: 5,
    shopName: [15, 15, 14, 13, 12, 11, 11, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0],
    orderType: [13, 13, 13, 13, 13, 11],
    footer: [10, 10, 10, 10, 10, 10, 10, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1],
    columns: { name: 11, quantity: 7, price: 7 },
    totals: [8, 7],
  },
  2: {
    width: 48,
    nameLength: 9,
    shopName: [23, 23, 22, 21, 20, 19, 17, 15, 13, 11, 10, 8, 6, 4, 2, 1, 0],
    orderType: [21, 21, 21, 21, 21, 19],
    footer: [18],
    columns: { name: 19, quantity: 9, price: 9 },
    totals: [16, 11],
  },
}

export const spaces = (count = 0) => ' '.repeat(count)

/** In some languages long figures contain spaces, such as 1 234 567. Two spaces then separate one figure from the next. */
export const minGapFor = (cells: readonly string[]) => cells.some(cell => cell.includes('\u00a0')) ? 2 : 1

/** The spaces before a text that centre it. For Chinese texts `table` says how many, by the length of the text. */
export const spacesToCentre = (text: string, { width }: Paper, table?: SpaceCounts) =>
  spaces(table ? table[Math.min(text.length, table.length - 1)] : Math.max(0, width - printedWidth(text)) >> 1)

/**
 * Breaks long lines between words, because the printer would break them within words. In mixed text, each Chinese character
 * is a word of its own and takes the width of two letters.
 */
export const insertLineBreaks = (text: string, { width }: Paper, isMixed = true) => (isMixed ? text.replace(/[^\n\t -~\u00a0]/g, '\u200b$&') : text)
  .replace(new RegExp(`(?=.{${width + 1}})(.{1,${width}})(?: |(?=\u200b))`, 'g'), '$1\n')
  .replaceAll('\u200b', '')

/**
 * Splits a product's name into the `start`, which goes next to quantity and price, and the `rest` for the next line. Names
 * in Latin letters have space for more characters than Chinese names, and are split between words. With `isMixed` this also
 * applies to a name that contains Chinese characters, such as a Uyghur name in Latin letters.
 */
export const splitName = (name: string, { columns, nameLength }: Paper, isMixed = false): { start: string, rest: string } => {
  const room = columns.name - 1
  const start = !isMixed && /[\u2e80-\u9fff]/.test(name)
    ? name.slice(0, nameLength)
    : new RegExp(`^.{1,${room}}(?= |$)`).exec(name)?.[0] ?? name.slice(0, room)
  return { start, rest: name.slice(start.length).trimStart() }
}

/**
 * The spaces after each cell of a row, except for the last cell, the amount. If the line is too long, the columns move
 * closer together; `fits` says whether that was enough.
 */
export const calculateGaps = (cells: readonly string[], { width, columns }: Paper): { gaps: string[], fits: boolean } => {
  const minGaps = [1, minGapFor(cells), minGapFor(cells)]
  const wanted = [columns.name, columns.quantity, columns.price]
    .map((column, index) => Math.max(minGaps[index] ?? 1, column - printedWidth(cells[index] ?? '')))
  let excess = printedWidth(cells.join('')) + sum(wanted) - width
  const gaps = wanted.reduceRight<number[]>((after, gap, index) => {
    const less = Math.min(gap - (minGaps[index] ?? 1), Math.max(0, excess))
    excess -= less
    return [gap - less, ...after]
  }, [])
  return { gaps: gaps.map(spaces), fits: excess <= 0 }
}
