import { cents } from '#model/rounding.ts'

/** The colours of the ten highest rows. All others have none. */
const palette = ['#f56860', '#f6984c', '#f7ba4d', '#cfe688', '#7bd75d', '#6fbfb7', '#5b9fd4', '#7188d5', '#bd8de3', '#e577b4']

export interface RowWithShare<Row> {
  row: Row
  color?: string
  /** In per cent of the total. */
  share: number
}

/** Sorts rows by their figure, the largest first. A row that isn't shown still takes its colour, but doesn't count in `total`. */
export const calculateTotalAndShares = <Row>(rows: readonly Row[], figure: (row: Row) => number, isShown: (row: Row) => unknown) => {
  const ranked = rows
    .toSorted((one, other) => figure(other) - figure(one))
    .map((row, index) => ({ row, color: palette[index] }))
    .filter(({ row }) => isShown(row))
  const total = cents(ranked.reduce((sum, { row }) => sum + cents(figure(row)), 0))
  const shareOf = (part: number) => total > 0 ? Math.min(100, Math.max(0, 100 * part / total)) : 0
  return { total, rows: ranked.map(({ row, color }): RowWithShare<Row> => ({ row, color, share: shareOf(figure(row)) })) }
}
