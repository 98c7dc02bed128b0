import { widthOf } from '#src/app/print/printableText.ts'
import { sum } from '#src/utils/compute.ts'

/** The blanks beside a text, by the text's length; longer texts get the last number. */
type Blanks = readonly number[]

interface Paper {
  /** Narrow characters in a line. */
  width: number
  /** Chinese characters of a goods' name in front of its figures; the rest follows in a line of its own. */
  nameLength: number
  shopName: Blanks
  orderType: Blanks
  footer: Blanks
  /** How wide the columns in front of the amounts are, in narrow characters. */
  columns: { name: number, quantity: number, price: number }
  /** Before the total quantity and the total amount. */
  totals: readonly [number, number]
}

/** By the phone's setting: 58 and 80 mm. */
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

export const blanks = (count = 0) => ' '.repeat(count)

/** The least room between two figures: one blank stands within those whose digits are in threes. */
export const minGapFor = (cells: readonly string[]) => cells.some(cell => cell.includes('\u00a0')) ? 2 : 1

/** The blanks that put a text in the middle. Chinese ones have a table. */
export const blanksToCentre = (text: string, { width }: Paper, table?: Blanks) =>
  blanks(table ? table[Math.min(text.length, table.length - 1)] : Math.max(0, width - widthOf(text)) >> 1)

/**
 * Breaks lines of letters between words: the printer would do it within them.
 * Where Chinese characters are mixed in, each is a word of its own, and takes the room of two signs.
 */
export const wrapWords = (text: string, { width }: Paper, isMixed = true) => (isMixed ? text.replace(/[^\n\t -~\u00a0]/g, '\u200b$&') : text)
  .replace(new RegExp(`(?=.{${width + 1}})(.{1,${width}})(?: |(?=\u200b))`, 'g'), '$1\n')
  .replaceAll('\u200b', '')

/**
 * What of a goods' name stands in front of its figures, and the rest.
 * Letters have room for more, and are cut between words, also where Chinese characters are mixed in.
 */
export const cutName = (name: string, { columns, nameLength }: Paper, isMixed = false) => {
  const room = columns.name - 1
  const start = !isMixed && /[\u2e80-\u9fff]/.test(name)
    ? name.slice(0, nameLength)
    : new RegExp(`^.{1,${room}}(?= |$)`).exec(name)?.[0] ?? name.slice(0, room)
  return { start, rest: name.slice(start.length).trimStart() }
}

/**
 * The blanks behind the cells of a row, whose last one is an amount.
 * Where the paper is too narrow the columns give way; `fits` says whether that is enough.
 */
export const gapsOf = (cells: readonly string[], { width, columns }: Paper) => {
  const minGaps = [1, minGapFor(cells), minGapFor(cells)]
  const wanted = [columns.name, columns.quantity, columns.price]
    .map((column, index) => Math.max(minGaps[index] ?? 1, column - widthOf(cells[index] ?? '')))
  let excess = widthOf(cells.join('')) + sum(wanted) - width
  const gaps = wanted.reduceRight<number[]>((behind, gap, place) => {
    const less = Math.min(gap - (minGaps[place] ?? 1), Math.max(0, excess))
    excess -= less
    return [gap - less, ...behind]
  }, [])
  return { gaps: gaps.map(blanks), fits: excess <= 0 }
}
