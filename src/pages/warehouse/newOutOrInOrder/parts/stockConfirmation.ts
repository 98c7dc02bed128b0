import type { StockInOutInfo, StockInOutItem, WaitingStock } from '#model/stock.ts'
import type { StockDirection } from '#src/app/goods/stockDirections.ts'
import { sum } from '#src/utils/compute.ts'

/** A product of a document that waits for confirmation: `Amount` is waiting, `count` of it is confirmed now. */
export interface ConfirmLine extends StockInOutItem {
  isChosen: boolean
  count: number
}

/** By default everything that is waiting gets confirmed. Lower quantities and deselected products in `typed` are kept. */
export const toConfirmLines = (waiting: readonly StockInOutItem[], typed: readonly ConfirmLine[] = []): ConfirmLine[] =>
  waiting.map(item => {
    const line = typed.find(({ ProductID }) => ProductID === item.ProductID)
    if (!line) return { ...item, isChosen: true, count: item.Amount }
    return { ...item, isChosen: line.isChosen, count: line.count < line.Amount ? Math.min(line.count, item.Amount) : item.Amount }
  })

/** Whether less is waiting than when the lines were read, because a part was confirmed since. */
export const wasPartConfirmed = (waiting: readonly StockInOutItem[], earlierLines: readonly ConfirmLine[]) =>
  earlierLines.some(({ ProductID, Amount }) => (waiting.find(item => item.ProductID === ProductID)?.Amount ?? 0) < Amount)

export const chosenLines = (lines: readonly ConfirmLine[]) => lines.filter(({ isChosen }) => isChosen)

export const chosenCount = (lines: readonly ConfirmLine[]) => sum(chosenLines(lines).map(({ count }) => count))

export const remainingCount = (lines: readonly ConfirmLine[]) => sum([...lines.map(({ Amount }) => Amount), -chosenCount(lines)])

export const confirmationToSend = (
  { ROrderID, Source }: WaitingStock,
  { warehouseField }: StockDirection,
  warehouseID: number,
  lines: readonly ConfirmLine[],
): StockInOutInfo => {
  const chosen = chosenLines(lines)
  return {
    StockInOut: {
      OrderID: 0,
      ROrderID,
      Source,
      [warehouseField]: warehouseID,
      GroupID: 0,
      ProductNames: chosen.map(({ ProductName }) => ProductName).join(','),
      Status: remainingCount(lines) ? 2 : 0,
    },
    StockInOuItems: chosen.map(({ ProductID, ProductName, UnitID, count }, ItemID) =>
      ({ ItemID, GroupID: 0, ProductID, ProductName, UnitID, Amount: count })),
  }
}
