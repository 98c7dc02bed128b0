import type { StockInOutInfo, StockInOutItem, WaitingStock } from '#model/stock.ts'
import type { Way } from '#src/app/goods/stockWays.ts'
import { sum } from '#src/utils/compute.ts'

/** Goods that wait; `Amount` says how many, `count` how many of them move now. */
export interface ConfirmLine extends StockInOutItem {
  isChosen: boolean
  count: number
}

/** The goods as they wait today: all of them move, unless the person has lowered a quantity or left some out before. */
export const linesOf = (waiting: readonly StockInOutItem[], typed: readonly ConfirmLine[] = []): ConfirmLine[] => waiting.map(item => {
  const line = typed.find(({ ProductID }) => ProductID === item.ProductID)
  if (!line) return { ...item, isChosen: true, count: item.Amount }
  return { ...item, isChosen: line.isChosen, count: line.count < line.Amount ? Math.min(line.count, item.Amount) : item.Amount }
})

/** Whether less waits than on these lines: a part has moved since. */
export const hasMoved = (waiting: readonly StockInOutItem[], lines: readonly ConfirmLine[]) =>
  lines.some(({ ProductID, Amount }) => (waiting.find(item => item.ProductID === ProductID)?.Amount ?? 0) < Amount)

export const chosenOf = (lines: readonly ConfirmLine[]) => lines.filter(({ isChosen }) => isChosen)

export const countOf = (lines: readonly ConfirmLine[]) => sum(chosenOf(lines).map(({ count }) => count))

export const restOf = (lines: readonly ConfirmLine[]) => sum([...lines.map(({ Amount }) => Amount), -countOf(lines)])

export const confirmation = (
  { ROrderID, Source }: WaitingStock,
  { place }: Way,
  warehouseID: number,
  lines: readonly ConfirmLine[],
): StockInOutInfo => {
  const chosen = chosenOf(lines)
  return {
    StockInOut: {
      OrderID: 0,
      ROrderID,
      Source,
      [place]: warehouseID,
      GroupID: 0,
      ProductNames: chosen.map(({ ProductName }) => ProductName).join(','),
      Status: restOf(lines) ? 2 : 0,
    },
    StockInOuItems: chosen.map(({ ProductID, ProductName, UnitID, count }, ItemID) =>
      ({ ItemID, GroupID: 0, ProductID, ProductName, UnitID, Amount: count })),
  }
}
