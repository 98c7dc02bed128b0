import { amountPaidInMoney } from '#model/unpaidAmount.ts'
import type { Flag } from '#model/reply.ts'
import { transDate } from '#src/utils/dates.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { hasTypedPrice } from './lines.ts'

export interface Choices {
  OperatorID: number
  WarehouseID: number
  SettleAccountID: number
}

/** While the day is the same, a document keeps the time of day at which it was saved or first sent. */
export const dateToSend = (stored = '', day: string) => day === stored.slice(0, 10) ? stored : transDate(day)

export const serverAssignedIDs = { OrderID: 0, GroupID: 0, StoreID: 0 }

/** The fields that lines of all documents with products have in common. */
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

/** The fields that all documents with products have in common, without their lines. */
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

/** Adds the unit's name, and for printed labels the product's own retail price, even if the customer has a quote. */
export const printedLines = <Line extends object>(lines: readonly Line[], { items }: GoodsForm) =>
  lines.map((line, index) => {
    const { unitName = '', RetailPrice, oldRetailPrice = RetailPrice } = items[index] ?? {}
    return { ...line, UnitName: unitName, RetailPrice: oldRetailPrice }
  })

/** The receipt or payment that settled a document; `OpenAmount` is how much of this document it paid. */
export interface SettlingDocument {
  number: string
  HasCredit?: Flag
  OpenAmount?: number
}

/**
 * How a document was paid, for its print slip. If the party's credit covered part of it, the slip names the receipt or
 * payment instead of an amount.
 */
export const printedPayment = ({ Pay }: { Pay: number }, { returned: Returned }: GoodsForm, settledBy?: SettlingDocument) =>
  settledBy?.HasCredit
    ? { Pay, Returned, SettledBy: settledBy.number }
    : { Pay: amountPaidInMoney({ Pay, OpenAmount: settledBy?.OpenAmount }, Boolean(settledBy)), Returned }
