import type { ReserveTemplate, SalesTemplate, TemplateHeader, TemplateLine } from '#model/template.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import type { CartLine, CartSummary } from './cart.ts'
import type { GoodsForm } from './forms.ts'
import { feeRecord } from './records.ts'
import { feeSides } from './savedSale.ts'

/** A new template gets its numbers, its store and its times from the server. */
const newHeader = (ModelName: string): TemplateHeader =>
  ({ ID: 0, StoreID: 0, GroupID: 0, ModelName, Creater: 0, CreatedDate: 0, UpdateDate: 0, Status: 0 })

const templateLine = ({ ProductID, ProductName, ProductPic, BarCode, Spec, UnitID = 0, count, Description: Desc = '' }: CartLine): TemplateLine =>
  ({ ID: 0, StoreID: 0, ProductID, ProductName, ProductPic, BarCode, Spec, UnitID, Count: count, SalesModelID: 0, Price: 0, CreatedDate: 0, UpdateDate: 0, Desc })

export const salesTemplate = (ModelName: string, form: GoodsForm): SalesTemplate => {
  const { SalesOtherIncomeExpendID: ID, SalesOrderID: SalesModelID, ...fees } = feeRecord(form)
  return { SalesModel: newHeader(ModelName), SalesIncomeExpendModel: { ...fees, ID, SalesModelID, IsArrival: true }, SalesModelProductList: form.items.map(templateLine) }
}

export const reserveTemplate = (ModelName: string, { items }: GoodsForm): ReserveTemplate =>
  ({ OrderModel: newHeader(ModelName), OrderModelProductList: items.map(templateLine) })

/** The goods of a template, for a bill to take: each at what it costs everybody today. */
export const templateCart = (lines: readonly TemplateLine[]): { shoppingArr: CartLine[], shopping: CartSummary } => {
  const shoppingArr = lines.map(line => {
    const { Count: count, RetailPrice: price = 0 } = line
    return { ...line, count, price, goodsMoney: twoDecimal(multiplication(price, count)) }
  })
  return { shoppingArr, shopping: { count: sum(shoppingArr.map(({ count }) => count)), money: sum(shoppingArr.map(({ goodsMoney }) => goodsMoney)) } }
}

/** The two sides of a template's fees, with their sums. */
export const templateFees = (fees: SalesTemplate['SalesIncomeExpendModel']) => feeSides(fees, {
  SalesOtherIncome: sum([fees.IncomeFreightCost, fees.IncomeMaterialsCost, fees.IncomePackCost, fees.IncomeInstallCost, fees.IncomeRecycleCost, fees.IncomeOtherCost]),
  SalesOtherExpend: sum([fees.ExpendFreightCost, fees.ExpendMaterialsCost, fees.ExpendPackCost, fees.ExpendInstallCost, fees.ExpendOtherCost]),
})
