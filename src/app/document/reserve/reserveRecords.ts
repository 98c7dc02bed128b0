import { unpaidSaleAmount, amountPaidInMoney } from '#model/unpaidAmount.ts'
import type { ReserveOrder, ReserveOrderInfo, ReserveOrderProduct } from '#model/reserve.ts'
import type { SalesOrder } from '#model/sales.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import { dateToSend, lineToSend, type Choices } from '#src/app/document/records.ts'
import { debtReductionByReturns } from '#src/app/document/savedForm.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import type { PrintedLine, PrintOrderInfo } from '#src/app/print/printData.ts'
import { sum } from '#src/utils/compute.ts'
import { transDate } from '#src/utils/dates.ts'
import { twoDecimal } from '#src/utils/numbers.ts'

/** Lines of a new reservation, as they are sent to the server. */
export const reserveLinesToSend = (items: readonly BillLine[]): ReserveOrderProduct[] =>
  items.map(line => ({ ...lineToSend(line, 0), PreferentialPrice: 0, Created: '', Cost: 0, Profit: 0, TotalCost: 0 }))

export const reserveOrderInfo = (
  form: GoodsForm,
  { CustomerID, Name }: ChosenCustomer,
  { OperatorID, SettleAccountID }: Choices,
): ReserveOrderInfo => {
  const ReserveOrder: ReserveOrder = {
    IsUpdate: 0,
    OrderID: 0,
    GroupID: 0,
    StoreID: 0,
    CustomerID,
    CustomerName: Name,
    Status: 0,
    Count: form.Total,
    OrderDate: dateToSend(form.at, form.date),
    DeliveryDate: transDate(form.DeliveryDate ?? form.date),
    OperatorID,
    TotalPrice: form.totalAmount,
    TotalPriceFinal: 0,
    EarnestMoney: form.EarnestMoney ?? 0,
    SettleAccountID,
    Desc: form.Remarks,
    Created: '',
    ProductNames: form.items.map(({ ProductName }) => ProductName).join(','),
  }
  return { RequestID: form.RequestID, ReserveOrder, ReserveOrderProducts: reserveLinesToSend(form.items) }
}

/**
 * Prints what is still to be delivered, with the rest of the deposit as paid. A completed reservation is printed with all
 * its products and the sums of its deliveries.
 */
export const printedReservation = (
  order: ReserveOrder,
  products: PrintedLine[],
  sales: readonly SalesOrder[] = [],
  customer?: ChosenCustomer,
): PrintOrderInfo => {
  const TotalPrice = sum(products.map(line => line.TotalPrice))
  const isCompleted = order.Status === 2
  const sumOfDeliveries = (figure: (sale: SalesOrder) => number | undefined) => isCompleted ? sum(sales.map(figure)) : 0
  const TotalPriceFinal = isCompleted ? sumOfDeliveries(sale => sale.TotalPriceFinal) : TotalPrice
  return {
    orderType: 'XSDD',
    isReturn: '0',
    order: {
      ...order,
      Count: sum(products.map(({ Amount }) => Amount)),
      TotalPrice,
      TotalPriceFinal,
      discountRate: TotalPrice ? twoDecimal(TotalPriceFinal / TotalPrice * 100) : 100,
      SalesOtherIncome: sumOfDeliveries(sale => sale.SalesOtherIncome),
      ExpendTakenOff: sumOfDeliveries(sale => sale.ExpendTakenOff),
      CardPay: sumOfDeliveries(sale => sale.CardPay),
      PointTransPrice: sumOfDeliveries(sale => sale.PointTransPrice),
      Returned: sumOfDeliveries(sale => debtReductionByReturns(unpaidSaleAmount(sale), sale.OpenAmount)),
      Pay: isCompleted
        ? sumOfDeliveries(sale => sum([amountPaidInMoney(sale, Boolean(sale.IsRepayment)), sale.EarnestPay]))
        : order.RemainEarnestMoney ?? order.EarnestMoney,
      AccumulativeArrears: isStoredCustomer(customer) ? customer?.Receivables : 0,
    },
    products,
  }
}
