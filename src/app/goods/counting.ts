import type { CartLine, CartSummary } from '#src/app/document/cart.ts'
import type { CountedLine } from '#src/app/goods/goods.ts'
import { serverNow } from '#src/utils/clock.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { changeTwoDecimal, twoDecimal } from '#src/utils/numbers.ts'

const differenceOf = ({ realCount, depositCount }: CountedLine) => sum([realCount, -depositCount])
const differenceValue = (line: CountedLine) => multiplication(differenceOf(line), line.cost)

type Goods = Omit<CartLine, 'count' | 'price'> & { Amount: number }

/** Begins to count a product, with its current stock. If the product was counted before, its line continues with that count. */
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

/** Adds how far the count is from the stock, as a quantity and as an amount. */
export const withDifference = (line: CountedLine): CountedLine =>
  ({ ...line, profitLossCount: String(twoDecimal(differenceOf(line), 4)), profitLossPrice: changeTwoDecimal(differenceValue(line)) })

/**
 * Each product has one line, so counting it again updates this line. If only something else was edited, such as the remark,
 * the difference still refers to the stock at the time of the count.
 */
export const upsertCountedLine = (lines: readonly CountedLine[], line: CountedLine) => {
  const before = lines.find(({ ProductID }) => ProductID === line.ProductID)
  if (!before) return [...lines, withDifference(line)]
  const { depositCount } = line.countedAt === before.countedAt ? before : line
  return lines.map(other => other === before ? withDifference({ ...line, depositCount }) : other)
}

export const totalDifference = (lines: readonly CountedLine[]): CartSummary =>
  ({ count: twoDecimal(sum(lines.map(differenceOf)), 4), money: twoDecimal(sum(lines.map(differenceValue))) })
