import type { Flag } from './reply.ts'
import { cents, round, minSumWithoutCents } from './rounding.ts'

/** Some goods of a document, of one specification and at one price. */
interface PricedGoods {
  ProductID: number
  Spec?: string
  Price: number
  Amount: number
}

/** The same in a document whose goods may come back, with what all of them had brought after its discount, and how many these were. */
interface SoldGoods extends PricedGoods {
  OrderProductID: number
  SoldAmount: number
  TotalPriceFinal: number
}

/** What was paid, or given back: in money, from a card, and with points that were worth something. Suppliers know money only. */
export interface Payment {
  Pay: number
  CardPay: number
  PointPay: number
  PointTransPrice: number
}

/** What a sale or a purchase, or a return, was worth and how it was paid. */
interface Traded extends Payment {
  Lines: readonly PricedGoods[]
  /** What the goods come to, before and after the discount. */
  TotalPrice: number
  TotalPriceFinal: number
  /** Points that were earned, or taken back. */
  Point: number
}

/** What is left of a sale or a purchase once its other returns are taken off. */
export interface Returnable extends Traded {
  Lines: SoldGoods[]
  /** What the customer pays beyond the goods. */
  Fees: number
  /** What its returns have left over of what their goods had brought, since they gave back whole sums. */
  Rounded?: number
}

/** How many of each goods there are, at whatever price. */
export const amountByProduct = (lines: readonly Pick<PricedGoods, 'ProductID' | 'Amount'>[]) => {
  const amounts = new Map<number, number>()
  for (const { ProductID, Amount } of lines) amounts.set(ProductID, round((amounts.get(ProductID) ?? 0) + Amount, 4))
  return amounts
}

/** Which line goods come from: the one of their specification at their price, else the next best. */
const matchRules: ((line: PricedGoods, gone: PricedGoods) => boolean)[] = [
  (line, gone) => line.Spec === gone.Spec && line.Price === gone.Price,
  (line, gone) => line.Spec === gone.Spec,
  (line, gone) => line.Price === gone.Price,
  () => true,
]

/** What is left of each line when goods are taken away, and what was taken `over` all that there is. */
export const subtractGoods = <Line extends PricedGoods, Taken extends PricedGoods>(lines: readonly Line[], taken: readonly Taken[]) => {
  const left = lines.map(line => ({ ...line }))
  const away = taken.map(line => ({ ...line }))
  for (const isAlike of matchRules) {
    for (const line of left) {
      for (const gone of away) {
        if (gone.ProductID !== line.ProductID || !isAlike(line, gone)) continue
        const Amount = Math.min(line.Amount, gone.Amount)
        line.Amount = round(line.Amount - Amount, 4)
        gone.Amount = round(gone.Amount - Amount, 4)
      }
    }
  }
  return { left, over: away.filter(({ Amount }) => Amount > 0) }
}

/** What is left of goods when some are taken away. */
export const withoutGoods = <Line extends PricedGoods>(lines: readonly Line[], taken: readonly PricedGoods[]) =>
  subtractGoods(lines, taken).left.filter(({ Amount }) => Amount > 0)

const sumProceeds = (lines: readonly SoldGoods[]) => lines.reduce(
  (all, { TotalPriceFinal, Amount, SoldAmount }) => cents(all + cents(TotalPriceFinal * Amount / SoldAmount)),
  0,
)

/**
 * Whether a return is worth less or more by rounding alone: by less than one where sums are whole, else by odd cents, since one
 * before it may be gone. What was given back less than that was meant to be less.
 */
const isRounding = (over: number, { Lines, TotalPriceFinal }: Traded) =>
  Math.abs(over) <= Lines.length / 100 || over < 1 && TotalPriceFinal >= minSumWithoutCents && Number.isInteger(TotalPriceFinal)

const sumRoundingDifferences = (lines: readonly SoldGoods[], returns: readonly Traded[]) => {
  let [rounded, before] = [0, sumProceeds(lines)]
  for (const [index, back] of returns.entries()) {
    const after = sumProceeds(withoutGoods(lines, returns.slice(0, index + 1).flatMap(({ Lines }) => Lines)))
    const over = cents(before - after - back.TotalPriceFinal)
    if (isRounding(over, back)) rounded = cents(rounded + over)
    before = after
  }
  return rounded
}

/** A sale or purchase without what its returns took back. */
export const withoutReturns = (source: Returnable, returns: readonly Traded[]): Returnable => {
  const left = {
    ...source,
    Lines: withoutGoods(source.Lines, returns.flatMap(({ Lines }) => Lines)),
    Rounded: sumRoundingDifferences(source.Lines, returns),
  }
  for (const field of ['TotalPrice', 'TotalPriceFinal', 'Pay', 'CardPay', 'PointPay', 'PointTransPrice', 'Point'] as const) {
    left[field] = cents(returns.reduce((rest, back) => rest - back[field], source[field]))
  }
  return left
}

/**
 * What goods had brought in the document from which they come back: whatever the parts,
 * together they are worth what all of them had brought.
 */
export const returnedGoodsValue = (left: Pick<Returnable, 'Lines' | 'TotalPriceFinal' | 'Rounded'>, goods: readonly PricedGoods[]) => {
  const kept = sumProceeds(withoutGoods(left.Lines, goods))
  return Math.max(0, Math.min(left.TotalPriceFinal, cents(sumProceeds(left.Lines) - kept + (kept ? 0 : left.Rounded ?? 0))))
}

/** A return that is looked at: what it takes, is worth and gives back, and the points that it takes back. */
type GivenBack = Omit<Traded, 'TotalPrice' | 'PointPay'>

/** Something that a return can have too much of: why that is refused, and how much more it is than `source` allows. */
type ExcessRule<Source> = [reason: string, more: (back: GivenBack, source: Source) => number]

/** Answers the reason for the first that a return has too much of. What was too much `before` it was edited may stay. */
const excessFinder = <Source>(excesses: ExcessRule<Source>[]) => (source: Source, now: GivenBack, before?: GivenBack) =>
  excesses.find(([, more]) => more(now, source) > Math.max(0, before ? more(before, source) : 0))?.[0]

const refundAboveGoodsValue: ExcessRule<unknown> = [
  '退回的金额不能大于退货金额', ({ TotalPriceFinal, Pay, CardPay, PointTransPrice }) => cents(Pay + CardPay + PointTransPrice - TotalPriceFinal),
]

/** What neither card nor points have paid: a receipt that names no sale may have, so all of it can come back in money. */
export const paidWithoutCardOrPoints = ({ TotalPriceFinal, Fees, CardPay, PointTransPrice }: Omit<Returnable, 'Lines'>) =>
  cents(TotalPriceFinal + Fees - CardPay - PointTransPrice)

/** Why a return of a document is too much, by what is left of that. */
export const findReturnExcess = excessFinder<Returnable>([
  ['退货金额不能大于这些货品原来的成交金额', (back, left) => cents(back.TotalPriceFinal - returnedGoodsValue(left, back.Lines))],
  refundAboveGoodsValue,
  ['会员卡和积分支付的部分不能退现金', (back, left) => cents(back.Pay - Math.max(0, paidWithoutCardOrPoints(left)))],
  ['扣回积分不能大于该单获得的积分', (back, left) => back.Point - Math.max(0, left.Point)],
])

/** On what terms goods come back to the store without their sale. */
export interface TermsWithoutSale {
  ProductID: number
  /** The most that one of them can have cost this customer. */
  Price: number
  /** He has paid for some that he still has by card or with points. */
  ByCard: Flag
  /** No stock tells whether any came back. */
  IsZeroStock: Flag
}

const termsOf = (terms: readonly TermsWithoutSale[], { ProductID }: PricedGoods) => terms.find(each => each.ProductID === ProductID)

const maxAfterRounding = (amount: number) => amount < minSumWithoutCents ? amount : Math.max(amount, Math.round(amount))

/** Phones on which nobody pays in cents round each line, and all of them. */
const maxValueWithoutSale = (lines: readonly PricedGoods[], terms: readonly TermsWithoutSale[]) =>
  maxAfterRounding(cents(lines.reduce((all, line) => all + maxAfterRounding(cents(line.Amount * (termsOf(terms, line)?.Price ?? 0))), 0)))

/** Why a return without its sale is too much. */
export const findExcessWithoutSale = excessFinder<readonly TermsWithoutSale[]>([
  ['退货金额超过了货品标价和客户报价，请从原销售单退货', (back, terms) => cents(back.TotalPriceFinal - maxValueWithoutSale(back.Lines, terms))],
  refundAboveGoodsValue,
  ['客户用会员卡或积分买过这些货品，请从原销售单退货', (back, terms) => back.Lines.some(line => termsOf(terms, line)?.ByCard) ? back.Pay : 0],
  ['含零库存货品，不能直接退款，请从原销售单退货', (back, terms) => back.Lines.some(line => termsOf(terms, line)?.IsZeroStock) ? back.Pay : 0],
])

/** The rate at which goods come back, as far as their price has stayed. */
export const returnRate = ({ TotalPrice, TotalPriceFinal }: Pick<Returnable, 'TotalPrice' | 'TotalPriceFinal'>) =>
  TotalPrice > 0 ? Math.max(0, TotalPriceFinal) / TotalPrice * 100 : 100

/** The part of something that belongs to an amount; all of it belongs to the whole. */
const shareOf = (all: number, part: number, whole: number) => whole > 0 ? Math.min(all, Math.ceil(round(all * part / whole, 6))) : 0

/** As many points as an amount was paid with. */
export const pointsFor = ({ PointPay, PointTransPrice }: Pick<Payment, 'PointPay' | 'PointTransPrice'>, amount: number) =>
  shareOf(PointPay, amount, PointTransPrice)

/**
 * What goes back for goods of some worth: what was paid beyond the worth of what the customer keeps. The rest
 * lowers his debt. The card gets back first what it paid, then points come back, then money. `Point` are those that the goods had earned.
 */
export const refundFor = (left: Omit<Returnable, 'Lines' | 'TotalPrice'>, worth: number): Payment & Pick<Returnable, 'Point'> => {
  const kept = Math.max(0, left.TotalPriceFinal + left.Fees - worth)
  const paid = left.Pay + left.CardPay + left.PointTransPrice
  const all = Math.max(0, cents(Math.min(worth, paid - kept)))
  const CardPay = Math.min(all, Math.max(0, left.CardPay))
  const PointTransPrice = Math.min(cents(all - CardPay), Math.max(0, left.PointTransPrice))
  return {
    CardPay,
    PointTransPrice,
    PointPay: pointsFor(left, PointTransPrice),
    Pay: cents(all - CardPay - PointTransPrice),
    Point: shareOf(Math.max(0, left.Point), worth, left.TotalPriceFinal),
  }
}

/** What a return takes off the debt: what it is worth beyond what was given back for it. */
export const debtReduction = (
  { TotalPriceFinal, Pay, CardPay = 0, PointTransPrice = 0 }: Pick<Returnable, 'TotalPriceFinal' | 'Pay'> & Partial<Payment>,
) => cents(TotalPriceFinal - Pay - CardPay - PointTransPrice)
