import { mergeChoices } from '#model/mergeChoices.ts'
import type { OrderLine } from '#model/document.ts'
import type { ProductPriceRow, Unit } from '#model/goods.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { previousValues, applyEdit, type LocalEdit, type useRecord } from '#src/app/record.ts'
import { redirectTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { getUnitName } from '#src/utils/names.ts'
import { returnedGoodsWorth, discountRateBetween, allocatePayments, withLines } from './amounts.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from './forms.ts'
import { mergedLines } from './lines.ts'
import type { Terms } from './terms.ts'

interface StoredLine extends OrderLine {
  Desc?: string
}

interface StoredOrder {
  CustomerID?: number
  OrderDate: string
  OperatorID: number
  WarehouseID: number
  TotalPrice: number
  TotalPriceFinal: number
  Pay: number
  Desc: string
}

/** Turns a stored line back into a line of the form, with the latest data of its product. */
export const lineFromStored = (line: StoredLine, goods: ProductPriceRow | undefined, units: Unit[]): BillLine => ({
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
  saved: { count: line.Amount, price: line.Price, goodsMoney: line.TotalPrice, Description: line.Desc, copyDesc: goods?.Desc },
})

/** Remembers the form's current amounts and its customer as the saved ones. */
export const markAmountsAsSaved = (form: GoodsForm, CustomerID?: number): GoodsForm => {
  const {
    totalAmount, discountRate, amountReceivable, otherIncome, ExpendTakenOff, EarnestPay,
    pointDebit, deductibleAmount, memberDebit, realIncome, Point,
  } = form
  return {
    ...form,
    saved: {
      CustomerID,
      totalAmount, discountRate, amountReceivable, otherIncome, ExpendTakenOff, EarnestPay,
      pointDebit, deductibleAmount, memberDebit, realIncome, Point,
    },
  }
}

/**
 * Turns a stored document back into a form, so that it is edited by the same rules as a new one. The last parameter has the
 * fields that only this kind of document has.
 */
export const formFromStored = (
  order: StoredOrder,
  items: BillLine[],
  pictures = '',
  { returnable, ...own }: Partial<GoodsForm> = {},
): GoodsForm => {
  const { CustomerID, TotalPrice, TotalPriceFinal } = order
  const discountRate = discountRateBetween(TotalPrice, TotalPriceFinal)
  return markAmountsAsSaved({
    ...newGoodsForm(order),
    date: order.OrderDate.slice(0, 10),
    items,
    Total: sum(items.map(({ count }) => count)),
    totalAmount: TotalPrice,
    discountRate,
    memberDiscountRate: returnable ? returnedGoodsWorth(returnable, items).discountRate : discountRate,
    amountReceivable: TotalPriceFinal,
    realIncome: order.Pay,
    Remarks: order.Desc,
    imgArr: pictures.split(';').filter(Boolean),
    returnable,
    ...own,
  }, CustomerID)
}

/** How much returns have lowered the unpaid amount of a document. `OpenAmount` is what is unpaid now. */
export const debtReductionByReturns = (unpaidBeforeReturns: number, OpenAmount = unpaidBeforeReturns) =>
  sum([unpaidBeforeReturns, -OpenAmount])

/** The server also expects the lines that were removed, with quantity 0. */
export const includeRemovedLines = <Line extends OrderLine>(lines: Line[], savedLines: readonly Line[]): Line[] => {
  const removed = savedLines.filter(({ OrderProductID }) => !lines.some(line => line.OrderProductID === OrderProductID))
  return [...lines, ...removed.map(line => ({ ...line, Amount: 0, OldAmount: line.Amount }))]
}

/** The lines, with the fields that the server needs to delete a document. */
export const deletionLinesToSend = (OrderID: number, lines: readonly OrderLine[]) =>
  lines.map(({ Amount, ProductID }) => ({ Amount, OrderID, OldAmount: Amount, ProductID }))

/**
 * Adds this user's edits to the form that another user has saved meanwhile. If products or discount were edited, the
 * amounts are calculated again.
 */
export const mergedForm = (latest: GoodsForm, { loaded, typed }: LocalEdit<GoodsForm>, terms: Terms) => {
  const form = {
    ...applyEdit(latest, { loaded, typed }),
    labels: mergeChoices(latest.labels, loaded.labels, typed.labels),
    imgArr: mergeChoices(latest.imgArr, loaded.imgArr, typed.imgArr),
  }
  const before = previousValues(loaded, typed)
  if (!('items' in before) && !('discountRate' in before)) return allocatePayments(form, terms)
  return withLines(form, mergedLines(latest.items, { loaded: loaded.items, typed: typed.items }), terms)
}

/** Opens the print page with the latest version of a document. Call it after the edits were saved. */
export const openPrintPage = async <Document extends object>(
  record: ReturnType<typeof useRecord<Document>>,
  toPrintInfo: (document: Document) => PrintOrderInfo,
) => {
  if (record.isEditing) record.saved()
  const document = await record.fetchLatest()
  if (!document) return
  storage.set('printOrderInfo', toPrintInfo(document))
  redirectTo('/pages/print/print')
}
