import { paidInMoney } from '#model/unpaidAmount.ts'
import type { Flag } from '#model/reply.ts'
import { transDate } from '#src/utils/dates.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { hasTypedPrice } from './lines.ts'

/** What the person chose from the store's lists. */
export interface Choices {
  OperatorID: number
  WarehouseID: number
  SettleAccountID: number
}

/** When a document took place that was stored or sent before: its time stays with its day. */
export const dateToSend = (stored = '', day: string) => day === stored.slice(0, 10) ? stored : transDate(day)

/** Numbers that the server gives. */
export const serverAssignedIDs = { OrderID: 0, GroupID: 0, StoreID: 0 }

/** A line as every document with goods sends it. */
export const lineToSend = (line: BillLine, rate: number) => {
  const {
    BarCode, UnitID, ProductID, ProductName, ProductPic, Spec,
    count, price, goodsMoney, Description = '', OrderProductID = 0, OldAmount = 0,
  } = line
  return {
    ...serverAssignedIDs,
    OrderProductID, OldAmount, BarCode, UnitID, ProductID, ProductName, ProductPic, Spec,
    Amount: count,
    Price: twoDecimal(price, 4),
    IsTyped: hasTypedPrice(line),
    TotalPrice: goodsMoney,
    TotalPriceFinal: goodsMoney * rate / 100,
    Desc: Description,
  }
}

/** What every document with goods says beyond them. */
export const headerToSend = (form: GoodsForm, choices: Choices) => ({
  ...serverAssignedIDs,
  ...choices,
  Status: 0,
  Count: form.Total,
  OrderDate: dateToSend(form.at, form.date),
  OrderType: 0,
  Pay: form.realIncome,
  SalesmanID: 0,
  TotalPrice: form.totalAmount,
  TotalPriceFinal: form.amountReceivable,
  Desc: form.Remarks,
  Created: '',
  ProductNames: form.items.map(({ ProductName }) => ProductName).join(','),
})

/** Printed lines name their unit, and for labels the retail price of their goods, whatever a customer was quoted. */
export const printedLines = <Line extends object>(lines: readonly Line[], { items }: GoodsForm) =>
  lines.map((line, index) => {
    const { unitName = '', RetailPrice, oldRetailPrice = RetailPrice } = items[index] ?? {}
    return { ...line, UnitName: unitName, RetailPrice: oldRetailPrice }
  })

/** The receipt or payment that settled a document, and what was open then. */
export interface SettlingDocument {
  number: string
  HasCredit?: Flag
  OpenAmount?: number
}

/** How a document was paid, as its paper says it. */
export const printedPayment = ({ Pay }: { Pay: number }, { returned: Returned }: GoodsForm, settledBy?: SettlingDocument) =>
  settledBy?.HasCredit
    ? { Pay, Returned, SettledBy: settledBy.number }
    : { Pay: paidInMoney({ Pay, OpenAmount: settledBy?.OpenAmount }, Boolean(settledBy)), Returned }
