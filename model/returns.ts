import type { Flag } from './reply.ts'
import { cents, round, minSumWithoutCents } from './rounding.ts'

/** A quantity of one product in a document, with one size and one price. */
interface PricedGoods {
  ProductID: number
  Spec?: string
  Price: number
  Amount: number
}

/**
 * A line whose products can be returned. `SoldAmount` is the quantity in the sale or purchase, `TotalPriceFinal` its total
 * after the discount, `Amount` what is left of it.
 */
interface SoldGoods extends PricedGoods {
  OrderProductID: number
  SoldAmount: number
  TotalPriceFinal: number
}

/** Paid or refunded: money, card balance, and points with the money that they were worth. Purchases know only money. */
export interface Payment {
  Pay: number
  CardPay: number
  PointPay: number
  PointTransPrice: number
}

/** The value of a sale, a purchase or a return, and how it was paid. */
interface Traded extends Payment {
  Lines: readonly PricedGoods[]
  /** Total of the products before the discount; `TotalPriceFinal` is after it. */
  TotalPrice: number
  TotalPriceFinal: number
  /** Points earned, or taken back by a return. */
  Point: number
}

/** What can still be returned of a sale or a purchase. A return that is being shown or edited doesn't reduce it. */
export interface Returnable extends Traded {
  Lines: SoldGoods[]
  /** Extra fees that the customer pays besides the products. */
  Fees: number
  /**
   * The rounding difference of earlier returns: the exact value of their products, less the rounded value that was refunded.
   * The return of the last products adds this difference.
   */
  Rounded?: number
}

/** Adds up the quantities of each product, whatever its price. */
export const sumAmountsByProduct = (lines: readonly Pick<PricedGoods, 'ProductID' | 'Amount'>[]) => {
  const amounts = new Map<number, number>()
  for (const { ProductID, Amount } of lines) amounts.set(ProductID, round((amounts.get(ProductID) ?? 0) + Amount, 4))
  return amounts
}

/**
 * What a returned product has in common with the line from which it is subtracted. Lines that fit an earlier key are used
 * first.
 */
const matchKeys: ((line: PricedGoods) => string)[] = [
  ({ ProductID, Spec, Price }) => [ProductID, Spec, Price].join(),
  ({ ProductID, Spec }) => [ProductID, Spec].join(),
  ({ ProductID, Price }) => [ProductID, Price].join(),
  ({ ProductID }) => `${ProductID}`,
]

/**
 * Subtracts products from the lines that match best. Returns the lines with their remaining quantities (`left`), and the
 * products that exceed them (`over`).
 */
export const subtractGoods = <Line extends PricedGoods, Goods extends PricedGoods>(lines: readonly Line[], goods: readonly Goods[]) => {
  const left = lines.map(line => ({ ...line }))
  let over = goods.map(line => ({ ...line }))
  for (const keyOf of matchKeys) {
    const goodsByKey = Map.groupBy(over, keyOf)
    for (const line of left) {
      const alike = goodsByKey.get(keyOf(line)) ?? []
      while (line.Amount > 0 && alike[0]) {
        const [gone] = alike
        const Amount = Math.min(line.Amount, gone.Amount)
        line.Amount = round(line.Amount - Amount, 4)
        gone.Amount = round(gone.Amount - Amount, 4)
        if (!gone.Amount) alike.shift()
      }
    }
    over = over.filter(({ Amount }) => Amount > 0)
  }
  return { left, over }
}

/** Lines that aren't empty after `goodsToSubtract` were subtracted. */
export const remainingLines = <Line extends PricedGoods>(lines: readonly Line[], goodsToSubtract: readonly PricedGoods[]) =>
  subtractGoods(lines, goodsToSubtract).left.filter(({ Amount }) => Amount > 0)

const sumValueAfterDiscount = (lines: readonly SoldGoods[]) => lines.reduce(
  (all, { TotalPriceFinal, Amount, SoldAmount }) => cents(all + cents(TotalPriceFinal * Amount / SoldAmount)),
  0,
)

/**
 * Whether the value of a return differs from that of its products only by rounding: by less than 1 if amounts are whole,
 * otherwise by a few cents, since an earlier return may have been deleted. A larger difference was intended, such as a
 * deduction for a broken piece.
 */
const isRoundingDifference = (difference: number, { Lines, TotalPriceFinal }: Traded) =>
  Math.abs(difference) <= Lines.length / 100 || difference < 1 && TotalPriceFinal >= minSumWithoutCents && Number.isInteger(TotalPriceFinal)

const sumRoundingDifferences = (lines: readonly SoldGoods[], returns: readonly Traded[]) => {
  let [rounded, left] = [0, lines]
  for (const back of returns) {
    const kept = remainingLines(left, back.Lines)
    const difference = cents(sumValueAfterDiscount(left) - sumValueAfterDiscount(kept) - back.TotalPriceFinal)
    if (isRoundingDifference(difference, back)) rounded = cents(rounded + difference)
    left = kept
  }
  return rounded
}

/** Subtracts all returns from a sale or a purchase. */
export const withoutReturns = (source: Returnable, returns: readonly Traded[]): Returnable => {
  const left = {
    ...source,
    Lines: remainingLines(source.Lines, returns.flatMap(({ Lines }) => Lines)),
    Rounded: sumRoundingDifferences(source.Lines, returns),
  }
  for (const field of ['TotalPrice', 'TotalPriceFinal', 'Pay', 'CardPay', 'PointPay', 'PointTransPrice', 'Point'] as const) {
    left[field] = cents(returns.reduce((rest, back) => rest - back[field], source[field]))
  }
  return left
}

/**
 * What the returned products cost in the original document, after its discount. If they are returned in parts, the parts add
 * up to the same total.
 */
export const calculateReturnedValue = (left: Pick<Returnable, 'Lines' | 'TotalPriceFinal' | 'Rounded'>, goods: readonly PricedGoods[]) => {
  const kept = sumValueAfterDiscount(remainingLines(left.Lines, goods))
  return Math.max(0, Math.min(left.TotalPriceFinal, cents(sumValueAfterDiscount(left.Lines) - kept + (kept ? 0 : left.Rounded ?? 0))))
}

/** A return that is checked before it is saved. */
type GivenBack = Omit<Traded, 'TotalPrice' | 'PointPay'>

/** The reason for a refusal, and a function that calculates by how much a return exceeds what `source` allows. */
type ExcessRule<Source> = [reason: string, more: (back: GivenBack, source: Source) => number]

/**
 * Returns the reason of the first rule that a return breaks. An edited return may keep an excess that `savedReturn` had, but
 * not raise it.
 */
const createExcessReasonFinder = <Source>(rules: ExcessRule<Source>[]) => (source: Source, back: GivenBack, savedReturn?: GivenBack) =>
  rules.find(([, more]) => more(back, source) > Math.max(0, savedReturn ? more(savedReturn, source) : 0))?.[0]

const refundAboveGoodsValue: ExcessRule<unknown> = [
  '退回的金额不能大于退货金额', ({ TotalPriceFinal, Pay, CardPay, PointTransPrice }) => cents(Pay + CardPay + PointTransPrice - TotalPriceFinal),
]

/**
 * The part of the sale that neither card balance nor points have paid. All of it may be refunded in money, even if it looks
 * unpaid: a receipt that isn't linked to the sale may have paid it.
 */
export const maxMoneyRefund = ({ TotalPriceFinal, Fees, CardPay, PointTransPrice }: Omit<Returnable, 'Lines'>) =>
  cents(TotalPriceFinal + Fees - CardPay - PointTransPrice)

/** The reason why a return exceeds what is left of its sale or purchase; undefined if it doesn't. */
export const findReturnExcess = createExcessReasonFinder<Returnable>([
  ['退货金额不能大于这些货品原来的成交金额', (back, left) => cents(back.TotalPriceFinal - calculateReturnedValue(left, back.Lines))],
  refundAboveGoodsValue,
  ['会员卡和积分支付的部分不能退现金', (back, left) => cents(back.Pay - Math.max(0, maxMoneyRefund(left)))],
  ['扣回积分不能大于该单获得的积分', (back, left) => back.Point - Math.max(0, left.Point)],
])

/** Limits for the return of a product if the return names no sale. */
export interface TermsWithoutSale {
  ProductID: number
  /**
   * The highest price that this customer may have paid for one piece, by the price list and their quotes: without the sale,
   * the real price isn't known.
   */
  Price: number
  /**
   * 1 = the customer paid by card or with points for some of these products, and hasn't returned all of them yet. Then the
   * return can't refund money: that might pay out card balance or points.
   */
  ByCard: Flag
  /** 1 = a product without stock tracking: the stock doesn't show whether it came back. */
  IsZeroStock: Flag
}

const findTerms = (terms: readonly TermsWithoutSale[], { ProductID }: PricedGoods) => terms.find(term => term.ProductID === ProductID)

const maxAfterRounding = (amount: number) => amount < minSumWithoutCents ? amount : Math.max(amount, Math.round(amount))

/** Where people don't pay in cents, the app rounds large amounts: first each line, then the total. So the limit allows for both. */
const maxReturnValueWithoutSale = (lines: readonly PricedGoods[], terms: readonly TermsWithoutSale[]) =>
  maxAfterRounding(cents(lines.reduce((all, line) => all + maxAfterRounding(cents(line.Amount * (findTerms(terms, line)?.Price ?? 0))), 0)))

/** The reason why a return that names no sale is too high; undefined if it isn't. */
export const findExcessWithoutSale = createExcessReasonFinder<readonly TermsWithoutSale[]>([
  ['退货金额超过了货品标价和客户报价，请从原销售单退货', (back, terms) => cents(back.TotalPriceFinal - maxReturnValueWithoutSale(back.Lines, terms))],
  refundAboveGoodsValue,
  ['客户用会员卡或积分买过这些货品，请从原销售单退货', (back, terms) => back.Lines.some(line => findTerms(terms, line)?.ByCard) ? back.Pay : 0],
  ['含零库存货品，不能直接退款，请从原销售单退货', (back, terms) => back.Lines.some(line => findTerms(terms, line)?.IsZeroStock) ? back.Pay : 0],
])

/** The discount rate of the original document in percent: a return begins with it. */
export const finalPricePercent = ({ TotalPrice, TotalPriceFinal }: Pick<Returnable, 'TotalPrice' | 'TotalPriceFinal'>) =>
  TotalPrice > 0 ? Math.max(0, TotalPriceFinal) / TotalPrice * 100 : 100

/** `points` × `part` / `whole`, rounded up to a whole number, but at most `points`. */
const calculateShareOfPoints = (points: number, part: number, whole: number) =>
  whole > 0 ? Math.min(points, Math.ceil(round(points * part / whole, 6))) : 0

/** The number of points that paid this amount. */
export const pointsThatPaid = ({ PointPay, PointTransPrice }: Pick<Payment, 'PointPay' | 'PointTransPrice'>, amount: number) =>
  calculateShareOfPoints(PointPay, amount, PointTransPrice)

/**
 * Splits the refund for returned products of the value `returnedValue`. The customer gets back only what they paid beyond the
 * value of what they keep; the rest lowers their debt. The card gets its part back first, then points, then money. `Point`
 * are the points that the products had earned, to be taken back.
 */
export const calculateRefund = (left: Omit<Returnable, 'Lines' | 'TotalPrice'>, returnedValue: number): Payment & Pick<Returnable, 'Point'> => {
  const kept = Math.max(0, left.TotalPriceFinal + left.Fees - returnedValue)
  const paid = left.Pay + left.CardPay + left.PointTransPrice
  const all = Math.max(0, cents(Math.min(returnedValue, paid - kept)))
  const CardPay = Math.min(all, Math.max(0, left.CardPay))
  const PointTransPrice = Math.min(cents(all - CardPay), Math.max(0, left.PointTransPrice))
  return {
    CardPay,
    PointTransPrice,
    PointPay: pointsThatPaid(left, PointTransPrice),
    Pay: cents(all - CardPay - PointTransPrice),
    Point: calculateShareOfPoints(Math.max(0, left.Point), returnedValue, left.TotalPriceFinal),
  }
}

/** The part of a return's value that wasn't refunded lowers the debt. */
export const calculateDebtReductionByReturn = (
  { TotalPriceFinal, Pay, CardPay = 0, PointTransPrice = 0 }: Pick<Returnable, 'TotalPriceFinal' | 'Pay'> & Partial<Payment>,
) => cents(TotalPriceFinal - Pay - CardPay - PointTransPrice)
