import type { CartLine, CartSummary } from '#src/app/document/cart.ts'
import type { CountedLine } from '#src/app/goods/goods.ts'
import { serverNow } from '#src/utils/clock.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { changeTwoDecimal, twoDecimal } from '#src/utils/numbers.ts'

const differenceOf = ({ realCount, depositCount }: CountedLine) => sum([realCount, -depositCount])
const differenceValue = (line: CountedLine) => multiplication(differenceOf(line), line.cost)

type Goods = Omit<CartLine, 'count' | 'price'> & { Amount: number }

/** Goods as somebody begins to count them: with what the books say. Whoever counts them again goes on from there. */
export const toCountedLine = (goods: Goods, unitName: string | undefined, lines: readonly CountedLine[]): CountedLine => {
  const { Amount, UnitCost, PurchaseCost = 0 } = goods
  const counted = lines.find(({ ProductID }) => ProductID === goods.ProductID)
  return {
    ...counted ?? {
      ...goods, count: 0, price: 0, realCount: Amount, countedAt: serverNow(), cost: UnitCost || PurchaseCost, Description: '',
      profitLossCount: '0', profitLossPrice: '0.00',
    },
    unitName,
    depositCount: Amount,
  }
}

/** A line with what its count differs from the books, in pieces and in money. */
export const withDifference = (line: CountedLine): CountedLine =>
  ({ ...line, profitLossCount: String(twoDecimal(differenceOf(line), 4)), profitLossPrice: changeTwoDecimal(differenceValue(line)) })

/**
 * Goods stand in the list once: who counts them again corrects their line. One that wasn't counted again goes by the books of its count.
 */
export const upsertCountedLine = (lines: readonly CountedLine[], line: CountedLine) => {
  const before = lines.find(({ ProductID }) => ProductID === line.ProductID)
  if (!before) return [...lines, withDifference(line)]
  const { depositCount } = line.countedAt === before.countedAt ? before : line
  return lines.map(other => other === before ? withDifference({ ...line, depositCount }) : other)
}

export const totalDifference = (lines: readonly CountedLine[]): CartSummary =>
  ({ count: twoDecimal(sum(lines.map(differenceOf)), 4), money: twoDecimal(sum(lines.map(differenceValue))) })
