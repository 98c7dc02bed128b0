import type { ReserveOrder, ReserveOrderInfo, ReserveOrderProduct } from '#model/reserve.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { isStoredCustomer } from '#src/app/parties/walkIns.ts'
import type { PrintedLine, PrintOrderInfo } from '#src/app/print/printing.ts'
import { transDate } from '#src/utils/dates.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { lineOf } from './records.ts'

/** Lines that the server doesn't know yet. */
export const newLines = (items: readonly BillLine[]): ReserveOrderProduct[] =>
  items.map(line => ({ ...lineOf(line, 0), PreferentialPrice: 0, Created: '', Cost: 0, Profit: 0, TotalCost: 0 }))

export const reserveOrderInfo = (form: GoodsForm, { CustomerID, Name }: ChosenCustomer, SettleAccountID: number): ReserveOrderInfo => {
  const ReserveOrder: ReserveOrder = {
    IsUpdate: 0,
    OrderID: 0,
    GroupID: 0,
    StoreID: 0,
    CustomerID,
    CustomerName: Name,
    Status: 0,
    Count: form.Total,
    OrderDate: transDate(form.date),
    DeliveryDate: transDate(form.DeliveryDate ?? form.date),
    // Nobody chosen: the server takes whoever saves it.
    OperatorID: form.OperatorID,
    TotalPrice: form.totalAmount,
    TotalPriceFinal: 0,
    EarnestMoney: form.EarnestMoney ?? 0,
    SettleAccountID,
    Desc: form.Remarks,
    Created: '',
    ProductNames: form.items.map(({ ProductName }) => ProductName).join(','),
  }
  return { RequestID: form.RequestID, ReserveOrder, ReserveOrderProducts: newLines(form.items) }
}

/** A saved reservation, as it is printed: with the deposit as what was paid. */
export const printedReservation = (order: ReserveOrder, products: PrintedLine[], customer?: ChosenCustomer): PrintOrderInfo => ({
  orderType: 'XSDD',
  isReturn: '0',
  order: {
    ...order,
    TotalPriceFinal: order.TotalPrice,
    Pay: order.EarnestMoney,
    SalesOtherIncome: 0,
    SalesOtherExpend: 0,
    AccumulativeArrears: isStoredCustomer(customer) ? customer?.Receivables : 0,
  },
  products,
})
