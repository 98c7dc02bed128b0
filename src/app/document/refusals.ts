import type { OrderLine } from '#model/document.ts'
import { amountNeededToSettle } from '#model/unpaidAmount.ts'
import { findReturnExcess } from '#model/returns.ts'
import type { RecheckableRefusal } from '#src/app/formSubmit.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer, isStoredParty, type Party } from '#src/app/parties/party.ts'
import { sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import { amountDue, toReturnedGoods, memberPaymentLimits } from './amounts.ts'
import type { Amounts, BillLine, FundForm, GoodsForm, SettleForm } from './forms.ts'
import { createCountChangeLookup, isAmountTooHigh, maxLineCount, tooMuchText } from './lines.ts'
import type { Terms } from './terms.ts'

/** Why a document can't be saved. */
export interface Refusal extends RecheckableRefusal {
  text: string
  /** Products without enough stock: a dialog lists them all. */
  short?: BillLine[]
  /** The `data-field` of the input to correct: the page scrolls to it. */
  field?: 'paid'
}

const newSalePointErrors = txt({ aboveLimit: 'siml_积分超抵扣上限', aboveBalance: '扣除积分不能大于剩余积分' })

/**
 * Checks the card's balance, the customer's points, and the store's limit of points for one sale. `words` are the messages:
 * new and saved sales have different ones.
 */
export const memberBalanceRefusal = (form: GoodsForm, terms: Terms, words = newSalePointErrors): Refusal | undefined => {
  const { card, points, pointsAtOnce } = memberPaymentLimits(form, terms)
  const refusal = (text: string) => ({ text, mayBeOutdated: true })
  if (form.pointDebit > pointsAtOnce) return refusal(words.aboveLimit)
  if (form.pointDebit > points) return refusal(words.aboveBalance)
  return form.memberDebit > card ? refusal(txt('会员卡扣款不能大于会员卡余额')) : undefined
}

/** Whether points, card and money together pay more than is due. */
export const isOverpaid = (form: GoodsForm) => sum([form.deductibleAmount, form.memberDebit, form.realIncome]) > amountDue(form)

/** Lines that take more than the available stock, one for each product. What the `savedLines` took doesn't count. */
export const linesBeyondStock = (items: readonly BillLine[], savedLines: readonly OrderLine[] = []) => {
  const countChangeOf = createCountChangeLookup(items, savedLines)
  const short = items.filter(({ ProductID, Amount, IsZeroStock }) =>
    !IsZeroStock && Amount !== undefined && countChangeOf(ProductID) > Math.max(0, Amount))
  return [...new Map(short.map(line => [line.ProductID, line])).values()]
}

export const stockRefusal = ({ items }: Pick<GoodsForm, 'items'>, savedLines?: readonly OrderLine[]): Refusal | undefined => {
  const short = linesBeyondStock(items, savedLines)
  return short.length ? { text: txt('库存数量不足，当前库存为'), short, mayBeOutdated: true } : undefined
}

/** The lines with their prices after the discount on the whole document. */
export const linesAtDiscountedPrices = ({ items, totalAmount, amountReceivable }: Pick<GoodsForm, 'items' | 'totalAmount' | 'amountReceivable'>) => {
  const share = totalAmount ? amountReceivable / totalAmount : 1
  return items.map(line => ({ ...line, price: twoDecimal(line.price * share, 4) }))
}

/** Whether a product is sold for nothing or below its purchase price. Saving then asks first. */
export const hasLineBelowCost = (form: Parameters<typeof linesAtDiscountedPrices>[0]) =>
  linesAtDiscountedPrices(form).some(({ price, PurchaseCost = 0, IsZeroStock }) => !IsZeroStock && (price === 0 || PurchaseCost > price))

/** Limits the amount of a document and of each line; `text` is the message about the document. */
export const amountLimitRefusal = ({ amountReceivable, items, saved }: GoodsForm, text: string = txt('siml_ovflow折收')): Refusal | undefined => {
  if (isAmountTooHigh(amountReceivable, saved?.amountReceivable)) return { text }
  return items.some(({ goodsMoney, saved }) => isAmountTooHigh(goodsMoney, saved?.goodsMoney)) ? { text: tooMuchText } : undefined
}

export const purchaseAmountLimitRefusal = (form: GoodsForm) => amountLimitRefusal(form, txt('siml_ovflow折付'))

/** Walk-in customers can't owe anything. */
const walkInDebtRefusal = ({ customer }: Terms): Refusal | undefined => {
  if (isStoredCustomer(customer)) return undefined
  return { text: customer?.CustomerType === 1 ? txt('批发客户不能欠款') : txt('零售客户不能欠款'), field: 'paid' }
}

/** For members, payments are checked before the stock; for other customers after it, by `salePaymentRefusal`. */
const memberPaymentRefusal = (form: GoodsForm, terms: Terms) => {
  if (!terms.customer?.MemberLevel) return undefined
  return memberBalanceRefusal(form, terms) ?? (isOverpaid(form) ? { text: txt('支付金额不能大于折后应收') } : undefined)
}

export const saleRefusal = (form: GoodsForm, terms: Terms): Refusal | undefined =>
  amountLimitRefusal(form) ?? memberPaymentRefusal(form, terms) ?? stockRefusal(form)

/**
 * Refuses a payment above the amount due. One below it is refused only from walk-in customers, who can't owe the rest.
 * Checked last, after all questions to the user.
 */
export const salePaymentRefusal = (form: GoodsForm, terms: Terms): Refusal | undefined => {
  if (form.realIncome < amountDue(form)) return walkInDebtRefusal(terms)
  return form.realIncome > amountDue(form) ? { text: txt('本单实收不能大于折后应收'), field: 'paid' } : undefined
}

/** A return without its sale can't take back more points than the customer has. */
export const returnedPointsRefusal = ({ Point, returnable }: GoodsForm, customer?: ChosenCustomer): Refusal | undefined =>
  !returnable && Point > Math.max(0, customer?.MemberPoints ?? Point) ? { text: txt('扣回积分不能大于剩余积分'), mayBeOutdated: true } : undefined

/** A return as it is now, and as it was saved, with the fields that the checks in `model/returns.ts` need. */
export const excessCheckArguments = ({ saved, items, ...form }: GoodsForm, savedLines: readonly OrderLine[] = []) => {
  const toTraded = ({ amountReceivable, realIncome, memberDebit, deductibleAmount, Point }: Amounts) =>
    ({ TotalPriceFinal: amountReceivable, Pay: realIncome, CardPay: memberDebit, PointTransPrice: deductibleAmount, Point })
  return [{ ...toTraded(form), Lines: toReturnedGoods(items) }, saved && { ...toTraded(saved), Lines: savedLines }] as const
}

/**
 * A return can't be worth more than its products brought, nor give back more than it is worth. An edited return may keep
 * values that are higher than this.
 */
export const returnExcessRefusal = (form: GoodsForm, savedLines?: readonly OrderLine[]): Refusal | undefined => {
  if (!form.returnable) return undefined
  const text = findReturnExcess(form.returnable, ...excessCheckArguments(form, savedLines))
  return text ? { text, mayBeOutdated: true } : undefined
}

export const returnRefusal = (form: GoodsForm, terms: Terms): Refusal | undefined => {
  const debtRefusal = form.realIncome > form.amountReceivable ? walkInDebtRefusal(terms) : undefined
  return amountLimitRefusal(form, txt('siml_ovflow折退')) ?? debtRefusal ?? returnExcessRefusal(form) ?? returnedPointsRefusal(form, terms.customer)
}

/** Names of products with price 0 on a purchase or its return. Saving asks about them first. */
export const freeGoodsNames = ({ items }: GoodsForm) => items.filter(({ price }) => !price).map(goodsName)

export const emptyRefusal = ({ items }: GoodsForm): Refusal | undefined => items.length ? undefined : { text: txt('请填写单据明细') }

/** Above 0, a purchase has paid more than is due, or a purchase return has got more back. */
const paidMinusDue = ({ realIncome, amountReceivable, otherIncome }: Amounts) =>
  sum([realIncome, -amountReceivable, -(otherIncome?.otherIncomeAmount ?? 0)])

/**
 * Checked last, after all questions to the user. The walk-in supplier can't have debts. A return can't take more than the
 * stock; what its `savedLines` took doesn't count. An edited return may get back more than its products are worth,
 * a new one can't. A saved purchase may have paid more than is due, since part of it may have been returned before it was
 * entered here.
 */
export const purchasePaymentOrStockRefusal = (
  form: GoodsForm,
  supplier: ChosenSupplier,
  isReturn: boolean,
  savedLines?: readonly OrderLine[],
): Refusal | undefined => {
  const { items, saved } = form
  const overpaid = paidMinusDue(form)
  const leavesDebt = isReturn ? overpaid > 0 : overpaid < 0
  if (leavesDebt && !isStoredParty(supplier)) return { text: txt('零散供应商不能欠款'), field: 'paid' }
  const overpaidBefore = saved ? Math.max(0, paidMinusDue(saved)) : 0
  const isEditedReturn = isReturn && savedLines
  if (overpaid > overpaidBefore && !isEditedReturn) return { text: txt('本单实收不能大于折后应收'), field: 'paid' }
  const short = isReturn ? linesBeyondStock(items, savedLines) : []
  return short.length
    ? { text: txt('siml_退货大于库存'), short: short.map(line => ({ ...line, Amount: maxLineCount(line) })), mayBeOutdated: true }
    : undefined
}

type Linked = Pick<SettleForm, 'relevanceOrderList' | 'owed'>

const linkedUnpaidAmount = ({ relevanceOrderList }: Linked) =>
  sum(relevanceOrderList.filter(({ selected }) => selected).map(({ OrderDebtSum }) => OrderDebtSum))

/** The amount that settles all linked documents, but no more than the party owes in all. */
export const linkedDebt = (form: Linked) => amountNeededToSettle(linkedUnpaidAmount(form), form.owed)

/** The amount must settle the linked documents exactly: with their full sum, or less the party's credit. */
export const linkedAmountRefusal = (form: Linked & Pick<SettleForm, 'totalAmount'>): Refusal | undefined => {
  const unpaid = linkedUnpaidAmount(form)
  return unpaid && ![unpaid, linkedDebt(form)].includes(twoDecimal(form.totalAmount))
    ? { text: txt('还款金额和欠款金额不一致，部分还款请不要关联单据'), mayBeOutdated: true }
    : undefined
}

export const settleRefusal = (form: SettleForm, party: Party): Refusal | undefined => {
  if (isAmountTooHigh(form.totalAmount)) return { text: tooMuchText }
  const linkedRefusal = linkedAmountRefusal(form)
  if (linkedRefusal) return linkedRefusal
  if (!isStoredParty(party)) return { text: 'SupplierID' in party ? txt('供应商不能为空') : txt('客户不能为空') }
  return form.totalAmount ? undefined : { text: txt('输入金额不能为零') }
}

export const fundRefusal = ({ totalAmount }: FundForm, savedAmount?: number): Refusal | undefined => {
  if (totalAmount < 0.01) return { text: txt('请输入正确的金额') }
  return isAmountTooHigh(totalAmount, savedAmount, 10_000_000) ? { text: txt('金额不能超过7位数') } : undefined
}

/** Only the total has to be checked: reservations have no discount, so no line can be above it. */
export const reservationAmountLimitRefusal = ({ totalAmount }: GoodsForm, savedAmount?: number): Refusal | undefined =>
  isAmountTooHigh(totalAmount, savedAmount) ? { text: txt('siml_ovflow货品总计') } : undefined

export const reservationRefusal = (form: GoodsForm, customer: ChosenCustomer): Refusal | undefined => {
  if ((form.EarnestMoney ?? 0) > form.totalAmount) return { text: txt('定金不能大于总金额') }
  const limitRefusal = reservationAmountLimitRefusal(form)
  if (limitRefusal) return limitRefusal
  return isStoredCustomer(customer) ? undefined : { text: txt('客户不能为空') }
}

/** Names of products that are reserved below their cost. Saving asks about them first. */
export const belowCostGoodsNames = ({ items }: GoodsForm) =>
  items
    .filter(({ price, IsZeroStock, UnitCost = 0, PurchaseCost = 0 }) =>
      price < Math.max(twoDecimal(UnitCost, 4), IsZeroStock ? 0 : PurchaseCost))
    .map(goodsName)
