import { mergeChoices } from '#model/mergeChoices.ts'
import type { OrderLine } from '#model/document.ts'
import type { ProductPriceRow, Unit } from '#model/goods.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { previousValues, applyEdit, type LocalEdit, type useRecord } from '#src/app/record.ts'
import { redirectTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { getUnitName } from '#src/utils/names.ts'
import { returnedGoodsWorth, rateBetween, allocatePayments, withLines } from './amounts.ts'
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

/** A stored line as it was entered, with the goods as they are today. */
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

/** Keeps in mind what a document came to when it was saved, how it was paid, and by whom. */
export const withSavedAmounts = (form: GoodsForm, CustomerID?: number): GoodsForm => {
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

/** A stored document with goods as it was entered, so that it is edited by the same rules. `own` is what only its kind has. */
export const formFromStored = (
  order: StoredOrder,
  items: BillLine[],
  pictures = '',
  { returnable, ...own }: Partial<GoodsForm> = {},
): GoodsForm => {
  const { CustomerID, TotalPrice, TotalPriceFinal } = order
  const discountRate = rateBetween(TotalPrice, TotalPriceFinal)
  return withSavedAmounts({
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

/** What returns took off what a document had left open. */
export const returnedAmount = (openAtFirst: number, OpenAmount = openAtFirst) => sum([openAtFirst, -OpenAmount])

/** The lines of an edited document on their way back. Goods that were struck out go along with quantity 0. */
export const withRemovedLines = <Line extends OrderLine>(lines: Line[], before: readonly Line[]): Line[] => {
  const struckOut = before.filter(({ OrderProductID }) => !lines.some(line => line.OrderProductID === OrderProductID))
  return [...lines, ...struckOut.map(line => ({ ...line, Amount: 0, OldAmount: line.Amount }))]
}

/** What a deletion names of the lines. */
export const deletedLines = (OrderID: number, lines: readonly OrderLine[]) =>
  lines.map(({ Amount, ProductID }) => ({ Amount, OrderID, OldAmount: Amount, ProductID }))

/** A form as somebody else has left it, with what was typed into the one before. Other goods, or another discount, mean other amounts. */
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

/** Prints a saved document as it is by now; one that was being edited is saved first. */
export const printSaved = async <Document extends object>(
  record: ReturnType<typeof useRecord<Document>>,
  toPrintInfo: (document: Document) => PrintOrderInfo,
) => {
  if (record.isEditing) record.saved()
  const document = await record.fetchLatest()
  if (!document) return
  storage.set('printOrderInfo', toPrintInfo(document))
  redirectTo('/pages/print/print')
}
