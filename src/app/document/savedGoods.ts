import type { OrderLine } from '#model/document.ts'
import type { ProductPriceRow, Unit } from '#model/goods.ts'
import { amountsOf, returnRate, type Returnable } from '#model/returns.ts'
import type { ButtonTag, Hover } from '#src/app/document/billingWays.ts'
import type { ReturnStart, SourceLine } from '#src/app/document/cart.ts'
import { labelTxt } from '#src/app/language.ts'
import { isStoredParty, type Party } from '#src/app/parties/walkIns.ts'
import type { PrintOrderInfo } from '#src/app/print/printing.ts'
import { changedFrom, withChanges, type Typed } from '#src/app/record.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { navigateTo, redirectTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { getUnitName } from '#src/utils/names.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { openOf, withCart, withLines, type Terms } from './amounts.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from './forms.ts'
import { mergedLines, taken, withMoney } from './lines.ts'
import { warehouseOf } from './storeLists.ts'

interface StoredLine extends OrderLine {
  Desc?: string
}

interface StoredOrder {
  OrderDate: string
  OperatorID: number
  WarehouseID: number
  TotalPrice: number
  TotalPriceFinal: number
  Pay: number
  Desc: string
}

/** A stored line as it was entered, with the goods as they are today. */
export const enteredLine = (line: StoredLine, goods: ProductPriceRow | undefined, units: Unit[]): BillLine => ({
  ...goods,
  ...line,
  unitName: getUnitName(line.UnitID, units),
  count: line.Amount,
  price: line.Price,
  goodsMoney: line.TotalPrice,
  Amount: goods?.Amount,
  Description: line.Desc,
  copyDesc: goods?.Desc,
  OldAmount: line.Amount,
})

/**
 * The discount that was given. Amounts are kept rounded: 95 % of 3.50 reads 3.33, which is not 95 % of it any more.
 * So the plainest rate counts that leads from one to the other.
 */
const rateBetween = (total: number, final: number, returnable?: Returnable) => {
  // Goods come back at the rate of what is left of their document.
  if (returnable && twoDecimal(total * returnRate(returnable) / 100) === final) return returnRate(returnable)
  if (!total || !final) return 100
  const exact = final / total * 100
  return [0, 1, 2].map(decimals => Number(exact.toFixed(decimals))).find(rate => twoDecimal(total * rate / 100) === final) ?? exact
}

/** A stored document with goods as it was entered, so that it is edited by the same rules. */
export const enteredForm = (order: StoredOrder, items: BillLine[], pictures = '', returnable?: Returnable): GoodsForm => {
  const { TotalPrice, TotalPriceFinal } = order
  const discountRate = rateBetween(TotalPrice, TotalPriceFinal, returnable)
  return {
    ...newGoodsForm(order),
    date: order.OrderDate.slice(0, 10),
    items,
    Total: sum(items.map(({ count }) => count)),
    totalAmount: TotalPrice,
    discountRate,
    memberDiscountRate: discountRate,
    amountReceivable: TotalPriceFinal,
    realIncome: order.Pay,
    Remarks: order.Desc,
    imgArr: pictures.split(';').filter(Boolean),
    returnable,
  }
}

/** Whether a document stays on credit while it is edited, also when its goods come to less for a while. Goods that had cost nothing were not paid for. */
export const isOnCredit = (openAtFirst: number, { TotalPriceFinal }: Pick<StoredOrder, 'TotalPriceFinal'>, form: GoodsForm) => openAtFirst > 0 || !TotalPriceFinal || openOf(form) > 0

/** What was received for a document. Where less was due for a while, it is what was received before. */
export const receivedFor = (form: GoodsForm, { Pay }: Pick<StoredOrder, 'Pay'>) => openOf(form) > 0 ? form.realIncome : Math.max(form.realIncome, Pay)

/** What returns took off what a document had left open. */
export const returnedOf = (openAtFirst: number, OpenAmount = openAtFirst) => sum([openAtFirst, -OpenAmount])

/** The lines of an edited document on their way back. Goods that were struck out go along with quantity 0. */
export const withStruckOut = <Line extends OrderLine>(lines: Line[], before: readonly Line[]): Line[] => {
  const struckOut = before.filter(({ OrderProductID }) => !lines.some(line => line.OrderProductID === OrderProductID))
  return [...lines, ...struckOut.map(line => ({ ...line, Amount: 0, OldAmount: line.Amount }))]
}

/** What a deletion names of the lines. */
export const deletedLines = (OrderID: number, lines: readonly OrderLine[]) => lines.map(({ Amount, ProductID }) => ({ Amount, OrderID, OldAmount: Amount, ProductID }))

/** A form as somebody else has left it, with what was typed into the one before. Other goods, or another discount, mean other amounts. */
export const mergedForm = (today: GoodsForm, { loaded, typed }: Typed<GoodsForm>, termsOf: (form: GoodsForm) => Terms) => {
  const form = withChanges(today, { loaded, typed })
  const before = changedFrom(loaded, typed)
  if (!('items' in before) && !('discountRate' in before)) return form
  return withLines(form, mergedLines(today.items, { loaded: loaded.items, typed: typed.items }), termsOf(form))
}

/** Says at which rate a document goes on when the one that was typed ends. */
export const tellRate = (before: GoodsForm, after: GoodsForm) => {
  const isTold = after.discountRate !== before.discountRate && (before.items.length > 0 || before.discountRate !== 100)
  if (isTold) showToast(`${labelTxt('折扣率')}${after.discountRate}%`)
  return after
}

/** The form with the cart that the goods picker has handed back. */
export const takeCart = (form: GoodsForm, terms: Terms) => {
  const cart = storage.take('shoppingArr')
  storage.remove('shopping')
  return cart ? tellRate(form, withCart(form, taken(cart), terms)) : form
}

/** What of a document's lines can still come back. */
const linesLeft = (items: readonly BillLine[], { Lines }: Returnable) => items.flatMap(line => {
  const count = Lines.find(({ OrderProductID }) => OrderProductID === line.OrderProductID)?.Amount
  return count ? [{ ...count === line.count ? line : withMoney({ ...line, count }), OrderProductID: undefined, OldAmount: undefined }] : []
})

/** How many of each goods a saved return may hold: what its document still has, and never less than it took before. */
export const returnLimits = ({ returnable }: GoodsForm, before: readonly OrderLine[]): SourceLine[] | undefined => {
  if (!returnable) return undefined
  const most = amountsOf(returnable.Lines)
  for (const [ProductID, Amount] of amountsOf(before)) most.set(ProductID, Math.max(Amount, most.get(ProductID) ?? 0))
  return [...most].map(([ProductID, count]) => ({ ProductID, count }))
}

/** The warehouse of a document takes its goods back; once that is out of use, the main one does. */
const returnWarehouse = (WarehouseID: number) => {
  const warehouses = storage.get('warehouseList') ?? []
  return (warehouseOf(warehouses, WarehouseID) ?? warehouseOf(warehouses, 0))?.WarehouseID ?? WarehouseID
}

/** Opens a return of what is left of a document, for its party and at the rate that was given. Answers whether something is left. */
export const giveBackGoods = (form: GoodsForm, party: Party, start: Omit<ReturnStart, 'WarehouseID'>, query: { hover: Hover, saleButtonTag?: ButtonTag, purchaseButtonTag?: ButtonTag }) => {
  const { returnable } = start
  const lines = linesLeft(form.items, returnable)
  if (!lines.length) return false
  storage.set('shopping', { count: sum(lines.map(({ count }) => count)), money: returnable.TotalPrice, discountRate: returnRate(returnable) })
  storage.set('shoppingArr', lines)
  storage.set('relationShopping', lines)
  storage.set('returnStart', { ...start, WarehouseID: returnWarehouse(form.WarehouseID) })
  if (!('SupplierID' in party)) storage.set('guestInfo', party)
  else if (isStoredParty(party)) storage.set('supplierInfo', party)
  navigateTo(pageUrl('/pages/index/billing/billing', { ...query, relation: 1 }))
  return true
}

/** Prints a saved document in the name of its operator. */
export const printSaved = (printed: PrintOrderInfo, UserName = '') => {
  storage.set('printOrderInfo', { ...printed, UserName })
  redirectTo('/pages/print/print')
}
