import type { CollectionOrder, PaymentOrder } from '#model/finance.ts'
import { openAmount } from '#model/openAmount.ts'
import { takenOffDebt } from '#model/returns.ts'
import type { SaleOrderProduct, SalesOrder, SalesOrderInfo, SalesOtherIncomeExpend } from '#model/sales.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { isStoredCustomer } from '#src/app/parties/walkIns.ts'
import type { PrintOrderInfo } from '#src/app/print/printing.ts'
import { sum } from '#src/utils/compute.ts'
import { transDate } from '#src/utils/dates.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import type { BillLine, GoodsForm, SettleForm } from './forms.ts'

/** What the person chose from the store's lists. */
export interface Choices {
  OperatorID: number
  WarehouseID: number
  SettleAccountID: number
}

/** The same, and for whom. */
export interface SaleChoices extends Choices {
  customer: ChosenCustomer
}

/** When an edited document took place: its time stays with its day. */
export const changedDate = (stored: string, day: string) => day === stored.slice(0, 10) ? stored : transDate(day)

/** Numbers that the server gives. */
const ownNumbers = { OrderID: 0, GroupID: 0, StoreID: 0 }

/** A line as every document with goods sends it. */
export const lineOf = (line: BillLine, rate: number) => {
  const { BarCode, UnitID, ProductID, ProductName, ProductPic, Spec, count, price, goodsMoney, Description = '', OrderProductID = 0, OldAmount = 0 } = line
  return {
    ...ownNumbers, OrderProductID, OldAmount, BarCode, UnitID, ProductID, ProductName, ProductPic, Spec, Amount: count,
    Price: twoDecimal(price, 4), TotalPrice: goodsMoney, TotalPriceFinal: goodsMoney * rate / 100, Desc: Description,
  }
}

const soldLine = (line: BillLine, rate: number): SaleOrderProduct => {
  const sold = lineOf(line, rate)
  const Cost = (line.UnitCost ?? 0) * line.count
  return { ...sold, MinStock: line.MinStock, Cost, Profit: sold.TotalPriceFinal - Cost }
}

/** What every document with goods says beyond them. */
export const headOf = (form: GoodsForm, choices: Choices) => ({
  ...ownNumbers,
  ...choices,
  Status: 0,
  Count: form.Total,
  OrderDate: transDate(form.date),
  OrderType: 0,
  Pay: form.realIncome,
  SalesmanID: 0,
  TotalPrice: form.totalAmount,
  TotalPriceFinal: form.amountReceivable,
  Desc: form.Remarks,
  Created: '',
  ProductNames: form.items.map(({ ProductName }) => ProductName).join(','),
})

/** Both sides of the extra fees in one record. */
export const feeRecord = ({ otherIncome, otherExpend }: Pick<GoodsForm, 'otherIncome' | 'otherExpend'>): SalesOtherIncomeExpend => ({
  SalesOtherIncomeExpendID: 0, SalesOrderID: 0, StoreID: 0, OperaterID: 0,
  IncomeFreightCost: 0, IncomeMaterialsCost: 0, IncomePackCost: 0, IncomeInstallCost: 0, IncomeRecycleCost: 0, IncomeOtherCost: 0, IncomeDesc: '',
  ExpendFreightCost: 0, ExpendMaterialsCost: 0, ExpendPackCost: 0, ExpendInstallCost: 0, ExpendOtherCost: 0, ExpendDesc: '',
  ...otherIncome, ...otherExpend, CreateDate: 0, UpdateDate: 0,
})

const hasFees = ({ otherIncome, otherExpend }: GoodsForm) => Boolean(otherIncome?.otherIncomeAmount || otherExpend?.otherExpendAmount)

/** Where the goods go: what was typed, else the customer's address. */
export const deliveryAddress = (form: GoodsForm, customer: ChosenCustomer) => form.orderAddress ?? customer.Address ?? ''

/** What a sale says beyond its goods and their price. */
const saleOnly = (form: GoodsForm, customer: ChosenCustomer) => ({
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
})

/** A return takes the points back that the goods earned, and names the sale that they came from. */
const returnOnly = ({ Point, SalesOrderID = 0, pointDebit, deductibleAmount, memberDebit }: GoodsForm) =>
  ({ SalesOrderID, ExpressID: 0, Point: -Point, PointPay: pointDebit, PointTransPrice: deductibleAmount, CardPay: memberDebit } as const)

export const salesOrderInfo = (form: GoodsForm, { customer, ...choices }: SaleChoices, isReturn: boolean): SalesOrderInfo => {
  const SaleOrderProducts = form.items.map(line => soldLine(line, form.discountRate))
  const Cost = sum(SaleOrderProducts.map(line => line.Cost))
  const SalesOrder: SalesOrder = {
    ...headOf(form, choices),
    CustomerID: customer.CustomerID,
    CustomerName: customer.Name,
    Cost,
    Profit: form.amountReceivable - Cost,
    ...isReturn ? returnOnly(form) : saleOnly(form, customer),
  }
  return { RequestID: form.RequestID, SalesOrder, SaleOrderProducts, SalesOtherIncomeExpend: isReturn ? undefined : hasFees(form) ? feeRecord(form) : null }
}

const settlement = (form: SettleForm, { OperatorID, SettleAccountID }: Choices) => ({
  ...ownNumbers,
  RequestID: form.RequestID,
  CollectionID: 0,
  Pay: form.totalAmount,
  SettleAccountID,
  OrderDate: transDate(form.date),
  Desc: form.Remarks,
  OperatorID,
})

export const collectionOrder = (form: SettleForm, { customer, ...choices }: SaleChoices): CollectionOrder => ({
  ...settlement(form, choices),
  CustomerID: customer.CustomerID,
  SalesOrderIDs: form.relevanceOrderList.filter(({ selected }) => selected).map(({ OrderID }) => OrderID).join(','),
})

/** A payment names all purchases that were offered for it: 1 = settled by it. */
export const paymentOrder = (form: SettleForm, SupplierID: number, choices: Choices): PaymentOrder => ({
  ...settlement(form, choices),
  SupplierID,
  PurchaseOrderIDs: form.relevanceOrderList.map(({ OrderID, selected }) => `${OrderID}_${selected ? 1 : 0}`).join(','),
})

/** Printed lines name their unit. */
export const printedLines = <Line extends object>(lines: readonly Line[], { items }: GoodsForm) =>
  lines.map((line, place) => ({ ...line, UnitName: items[place]?.unitName ?? '' }))

/** A saved sale or return, as it is printed. */
export const printedSale = (OrderID: number, { SalesOrder, SaleOrderProducts }: SalesOrderInfo, form: GoodsForm, customer: ChosenCustomer, isReturn: boolean): PrintOrderInfo => {
  const known = isStoredCustomer(customer)
  const debt = isReturn ? -takenOffDebt(SalesOrder) : openAmount(SalesOrder)
  return {
    orderType: isReturn ? 'TXSD' : 'XSD',
    isReturn: isReturn ? '1' : '0',
    order: {
      ...SalesOrder,
      OrderID,
      OrderDate: SalesOrder.OrderDate.replace('T', ' '),
      discountRate: twoDecimal(form.discountRate),
      AccumulativeArrears: known ? sum([customer.Receivables, debt]) : 0,
      CustomerMobile: known ? customer.Mobile : '',
      CustomerAddress: deliveryAddress(form, customer),
    },
    products: printedLines(SaleOrderProducts, form),
  }
}
