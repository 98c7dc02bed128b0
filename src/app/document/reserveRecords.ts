import type { ReserveOrder, ReserveOrderInfo } from '#model/reserve.ts'
import type { ChosenCustomer } from '#src/app/chosen.ts'
import type { PrintOrderInfo } from '#src/app/printing.ts'
import { isStoredCustomer } from '#src/app/walkIns.ts'
import { transDate } from '#src/utils/dates.ts'
import type { GoodsForm } from './forms.ts'
import { lineOf, printedLines } from './records.ts'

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
  const later = { PreferentialPrice: 0, Created: '', Cost: 0, Profit: 0, TotalCost: 0 }
  return { RequestID: form.RequestID, ReserveOrder, ReserveOrderProducts: form.items.map(line => ({ ...lineOf(line, 0), ...later })) }
}

/** A saved reservation, as it is printed: with the deposit as what was paid. */
export const printedReservation = (OrderID: number, { ReserveOrder, ReserveOrderProducts }: ReserveOrderInfo, form: GoodsForm, customer: ChosenCustomer): PrintOrderInfo => ({
  orderType: 'XSDD',
  isReturn: '0',
  order: {
    ...ReserveOrder,
    OrderID,
    TotalPriceFinal: ReserveOrder.TotalPrice,
    Pay: ReserveOrder.EarnestMoney,
    SalesOtherIncome: 0,
    SalesOtherExpend: 0,
    AccumulativeArrears: isStoredCustomer(customer) ? customer.Receivables : 0,
  },
  products: printedLines(ReserveOrderProducts, form),
})
