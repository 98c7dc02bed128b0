import { cents } from '#model/rounding.ts'

/** Ranked rows are told apart by these colours; there are none for later ones. */
const palette = ['#f56860', '#f6984c', '#f7ba4d', '#cfe688', '#7bd75d', '#6fbfb7', '#5b9fd4', '#7188d5', '#bd8de3', '#e577b4']

export interface Shared<Row> {
  row: Row
  color?: string
  /** Of the total, in per cent. */
  share: number
}

/** Rows by their figure, the largest first, and each one's share of them all. A row that isn't `shown` keeps its place in the colours. */
export const sharesOf = <Row>(rows: readonly Row[], figure: (row: Row) => number, shown: (row: Row) => unknown) => {
  const ranked = rows
    .toSorted((one, other) => figure(other) - figure(one))
    .map((row, place) => ({ row, color: palette[place] }))
    .filter(({ row }) => shown(row))
  const total = cents(ranked.reduce((sum, { row }) => sum + cents(figure(row)), 0))
  const shareOf = (part: number) => total > 0 ? Math.min(100, Math.max(0, 100 * part / total)) : 0
  return { total, rows: ranked.map(({ row, color }): Shared<Row> => ({ row, color, share: shareOf(figure(row)) })) }
}
