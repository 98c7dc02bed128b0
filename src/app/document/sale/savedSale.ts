import type { ProductPriceRow, Unit } from '#model/goods.ts'
import { unpaidSaleAmount } from '#model/unpaidAmount.ts'
import { calculateDebtReductionByReturn } from '#model/returns.ts'
import type { ExtraFees, SaleOrderProduct, SalesOrder, SalesOrderInfo } from '#model/sales.ts'
import { amountDue } from '#src/app/document/amounts.ts'
import {
  emptyRefusal, returnExcessRefusal, isOverpaid, memberBalanceRefusal, returnedPointsRefusal, amountLimitRefusal, stockRefusal,
  type Refusal,
} from '#src/app/document/refusals.ts'
import type { BillLine, GoodsForm } from '#src/app/document/forms.ts'
import { dateToSend } from '#src/app/document/records.ts'
import { formFromStored, lineFromStored, debtReductionByReturns, includeRemovedLines } from '#src/app/document/savedForm.ts'
import type { Terms } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { sum } from '#src/utils/compute.ts'
import { txt } from '#src/utils/txt.ts'
import { toFeeRecord, salesOrderInfo, type SaleChoices } from './saleRecords.ts'

const saleLineFromStored = (line: SaleOrderProduct, goods: ProductPriceRow | undefined, units: Unit[]): BillLine => {
  const { Amount, Price, TotalAmount, Cost } = line
  const isListPrice = goods && Price > 0 && [goods.RetailPrice, goods.WholesalePrice, goods.AgentPrice].includes(Price)
  return {
    ...lineFromStored(line, goods, units),
    Amount: TotalAmount,
    UnitCost: Amount ? Cost / Amount : 0,
    oldRetailPrice: goods?.RetailPrice,
    oldWholesalePrice: goods?.WholesalePrice,
    // Any other price was agreed with the customer, and 0 is a gift: repricing after a scan keeps both.
    isAgreed: !isListPrice,
  }
}

/** Ids of the labels that say whether a sale is paid. */
export const settledLabel = 2
export const owingLabel = 6

/** Ids of the labels that a sale shows. Once a receipt has settled it, the label "settled" replaces "owing". */
export const shownLabelIDs = ({ LabelID = '', IsRepayment }: Pick<SalesOrder, 'LabelID' | 'IsRepayment'>): number[] => {
  const labels = LabelID.split(',').map(Number).filter(Boolean)
  return IsRepayment ? [...new Set([...labels.map(label => label === owingLabel ? settledLabel : label), settledLabel])] : labels
}

/** Splits a fee record into the customer's extra fees and the store's own costs, each with its sum. */
export const splitFeesByPayer = (
  { ExpendFreightCost, ExpendMaterialsCost, ExpendPackCost, ExpendInstallCost, ExpendOtherCost, ExpendDesc, ...income }: ExtraFees,
  { SalesOtherIncome = 0, SalesOtherExpend = 0 }: Pick<SalesOrder, 'SalesOtherIncome' | 'SalesOtherExpend'>,
) => ({
  otherIncome: { ...income, otherIncomeAmount: SalesOtherIncome },
  otherExpend: {
    ExpendFreightCost, ExpendMaterialsCost, ExpendPackCost, ExpendInstallCost, ExpendOtherCost, ExpendDesc,
    otherExpendAmount: SalesOtherExpend,
  },
})

/** Turns a saved sale or return back into a form, so that it is edited by the same rules as a new one. */
export const saleFormFromStored = (
  { SalesOrder: order, SaleOrderProducts, SalesOtherIncomeExpend: fees, Returnable }: SalesOrderInfo,
  goods: ProductPriceRow[],
  units: Unit[],
  isReturn = false,
): GoodsForm => {
  const items = SaleOrderProducts.map(line => saleLineFromStored(line, goods.find(({ ProductID }) => ProductID === line.ProductID), units))
  return formFromStored(order, items, order.SalesOrderImg, {
    returnable: isReturn ? Returnable : undefined,
    returned: isReturn ? 0 : debtReductionByReturns(unpaidSaleAmount(order), order.OpenAmount),
    ...splitFeesByPayer(fees ?? toFeeRecord({}), order),
    pointDebit: order.PointPay,
    deductibleAmount: order.PointTransPrice,
    Point: order.Point,
    memberDebit: order.CardPay,
    ExpendTakenOff: order.ExpendTakenOff,
    EarnestPay: order.EarnestPay,
    SalesOrderID: order.SalesOrderID,
    labels: shownLabelIDs(order),
    orderAddress: order.CustomerAddress,
  })
}

/** The customer with the card balance, points and debt that they would have without this sale or return: an edit may use these again. */
export const excludeSaleFromBalances = (customer: ChosenCustomer, order: SalesOrder, isReturn = false): ChosenCustomer => {
  if (!isStoredCustomer(customer) || customer.CustomerID !== order.CustomerID) return customer
  const { CardPay, PointPay, Point } = order
  const used = isReturn
    ? { card: -CardPay, points: Point - PointPay, debt: calculateDebtReductionByReturn(order) }
    : { card: CardPay, points: PointPay - Point, debt: order.IsRepayment ? 0 : -unpaidSaleAmount(order) }
  return {
    ...customer,
    CardBalance: sum([customer.CardBalance, used.card]),
    // Points that this sale earned may be spent by now, so the result could be below 0.
    MemberPoints: Math.max(0, sum([customer.MemberPoints, used.points])),
    Receivables: sum([customer.Receivables, used.debt]),
  }
}

export const editedSalesOrderInfo = (
  { SalesOrder: before, SaleOrderProducts: linesBefore }: SalesOrderInfo,
  form: GoodsForm,
  choices: SaleChoices,
  isReturn = false,
): SalesOrderInfo => {
  const { SalesOrder: order, SaleOrderProducts: lines, SalesOtherIncomeExpend } = salesOrderInfo(form, choices, isReturn)
  return {
    SalesOrder: {
      ...order,
      OrderID: before.OrderID,
      OldOrderID: before.OrderID,
      Version: before.Version,
      OrderDate: dateToSend(before.OrderDate, form.date),
      ExpressID: form.expressItem?.ExpressID ?? before.ExpressID,
      IsSend: before.IsSend,
      LabelID: order.LabelID && `${order.LabelID},`,
    },
    SaleOrderProducts: includeRemovedLines(lines, linesBefore),
    SalesOtherIncomeExpend,
  }
}

const savedSalePointErrors = txt({ aboveLimit: '输入积分不能大于最大可用积分', aboveBalance: '输入积分不能大于剩余积分' })

/** `terms.customer` has to come from `excludeSaleFromBalances`: an edit may spend again what the sale itself has spent. */
export const editedSaleRefusal = ({ SaleOrderProducts }: SalesOrderInfo, form: GoodsForm, terms: Terms): Refusal | undefined => {
  const paymentRefusal = amountLimitRefusal(form) ?? memberBalanceRefusal(form, terms, savedSalePointErrors)
  if (paymentRefusal) return paymentRefusal
  if (isOverpaid(form)) return { text: txt('实收金额不能大于应收金额'), field: 'paid' }
  if (form.realIncome < amountDue(form) && !isStoredCustomer(terms.customer)) return { text: txt('零售客户/批发客户不能欠款'), field: 'paid' }
  return emptyRefusal(form) ?? stockRefusal(form, SaleOrderProducts)
}

/** Checks an edited return. A walk-in customer can't get more back than is due, since they can't owe the difference. */
export const editedReturnRefusal = (
  { SaleOrderProducts }: SalesOrderInfo,
  form: GoodsForm,
  customer: ChosenCustomer,
): Refusal | undefined => {
  const empty = emptyRefusal(form)
  if (empty) return empty
  if (form.realIncome > form.amountReceivable && !isStoredCustomer(customer)) return { text: txt('零售客户/批发客户不能欠款'), field: 'paid' }
  return returnExcessRefusal(form, SaleOrderProducts) ?? returnedPointsRefusal(form, customer) ?? amountLimitRefusal(form, txt('siml_ovflow折退'))
}
