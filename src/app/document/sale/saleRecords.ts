import { unpaidSaleAmount } from '#model/unpaidAmount.ts'
import { calculateDebtReductionByReturn } from '#model/returns.ts'
import type { SaleOrderProduct, SalesOrder, SalesOrderInfo, SalesOtherIncomeExpend } from '#model/sales.ts'
import { unpaidAmount } from '#src/app/document/amounts.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import { headerToSend, printedPayment, printedLines, lineToSend, type Choices, type SettlingDocument } from '#src/app/document/records.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'

export interface SaleChoices extends Choices {
  customer: ChosenCustomer
}

const saleLineToSend = (line: BillLine, rate: number): SaleOrderProduct => {
  const sentLine = lineToSend(line, rate)
  const Cost = (line.UnitCost ?? 0) * line.count
  return { ...sentLine, MinStock: line.MinStock, Cost, Profit: sentLine.TotalPriceFinal - Cost }
}

/** The customer's extra fees and the store's own costs in one record; missing ones are 0. */
export const toFeeRecord = ({ otherIncome, otherExpend }: Pick<GoodsForm, 'otherIncome' | 'otherExpend'>): SalesOtherIncomeExpend => ({
  SalesOtherIncomeExpendID: 0, SalesOrderID: 0, StoreID: 0, OperaterID: 0,
  IncomeFreightCost: 0, IncomeMaterialsCost: 0, IncomePackCost: 0, IncomeInstallCost: 0, IncomeRecycleCost: 0, IncomeOtherCost: 0,
  IncomeDesc: '',
  ExpendFreightCost: 0, ExpendMaterialsCost: 0, ExpendPackCost: 0, ExpendInstallCost: 0, ExpendOtherCost: 0,
  ExpendDesc: '',
  ...otherIncome, ...otherExpend, CreateDate: 0, UpdateDate: 0,
})

const hasFees = ({ otherIncome, otherExpend }: GoodsForm) => Boolean(otherIncome?.otherIncomeAmount || otherExpend?.otherExpendAmount)

/** The entered address, otherwise the customer's own. */
export const deliveryAddress = (form: GoodsForm, customer: ChosenCustomer) => form.orderAddress ?? customer.Address ?? ''

const saleOnlyFields = (form: GoodsForm, customer: ChosenCustomer) => ({
  CustomerAddress: deliveryAddress(form, customer),
  ExpressID: form.expressItem?.ExpressID ?? '',
  Point: form.Point,
  PointPay: form.pointDebit,
  PointTransPrice: form.deductibleAmount,
  CardPay: form.memberDebit,
  EarnestPay: form.EarnestPay,
  IsSend: 0,
  LabelID: form.labels.map(id => `,${id}`).join(''),
  SalesOrderImg: form.imgArr.join(';'),
  SalesOtherIncome: form.otherIncome?.otherIncomeAmount ?? 0,
  SalesOtherExpend: form.otherExpend?.otherExpendAmount ?? 0,
  ExpendTakenOff: Math.min(form.ExpendTakenOff ?? 0, unpaidAmount({ ...form, ExpendTakenOff: 0 })),
})

/** Points that a return takes back are negative. */
const returnOnlyFields = ({ Point, SalesOrderID = 0, pointDebit, deductibleAmount, memberDebit }: GoodsForm) =>
  ({ SalesOrderID, ExpressID: 0, Point: -Point, PointPay: pointDebit, PointTransPrice: deductibleAmount, CardPay: memberDebit } as const)

export const salesOrderInfo = (form: GoodsForm, { customer, ...choices }: SaleChoices, isReturn: boolean): SalesOrderInfo => {
  const SaleOrderProducts = form.items.map(line => saleLineToSend(line, form.discountRate))
  const Cost = sum(SaleOrderProducts.map(line => line.Cost))
  const SalesOrder: SalesOrder = {
    ...headerToSend(form, choices),
    CustomerID: customer.CustomerID,
    CustomerName: customer.Name,
    Cost,
    Profit: form.amountReceivable - Cost,
    ...isReturn ? returnOnlyFields(form) : saleOnlyFields(form, customer),
  }
  return {
    RequestID: form.RequestID,
    SalesOrder,
    SaleOrderProducts,
    SalesOtherIncomeExpend: isReturn ? undefined : hasFees(form) ? toFeeRecord(form) : null,
  }
}

export const printedSale = (
  OrderID: number,
  { SalesOrder, SaleOrderProducts }: SalesOrderInfo,
  form: GoodsForm,
  customer: ChosenCustomer,
  isReturn: boolean,
  settledBy?: SettlingDocument,
): PrintOrderInfo => {
  const isStored = isStoredCustomer(customer)
  const debt = isReturn ? -calculateDebtReductionByReturn(SalesOrder) : settledBy ? 0 : unpaidSaleAmount(SalesOrder)
  return {
    orderType: isReturn ? 'TXSD' : 'XSD',
    isReturn: isReturn ? '1' : '0',
    order: {
      ...SalesOrder,
      ...printedPayment(SalesOrder, form, settledBy),
      OrderID,
      OrderDate: SalesOrder.OrderDate.replace('T', ' '),
      discountRate: twoDecimal(form.discountRate),
      AccumulativeArrears: isStored ? sum([customer.Receivables, debt]) : 0,
      CustomerMobile: isStored ? customer.Mobile : '',
      CustomerAddress: deliveryAddress(form, customer),
    },
    products: printedLines(SaleOrderProducts, form),
  }
}
