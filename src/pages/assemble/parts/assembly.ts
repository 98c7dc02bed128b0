import type { ProductComponent } from '#model/goods.ts'
import type { AssembleItem, NewAssembleInfo } from '#model/stock.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import { linesBeyondStock, type Refusal } from '#src/app/document/refusals.ts'
import { withGoodsMoney } from '#src/app/document/lines.ts'
import type { ProductFromPage } from '#src/app/goods/goods.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { gettTime, transDate } from '#src/utils/dates.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

/** The form of an assembly: products in `used` are taken from stock, those in `made` are added to it. */
export interface AssemblyForm {
  used: CartLine[]
  made: CartLine[]
  /** 0 = the main warehouse. */
  FromWarehouseID: number
  TargetWarehouseID: number
  Expend: number
  SettleAccountID: number
  date: string
  OperatorID: number
  Desc: string
}

export type AssemblySide = 'used' | 'made'

/** How many of each product belong to one assembled piece. The assembled product is in the list too, with quantity 1. */
export type Recipe = Pick<CartLine, 'ProductID' | 'count'>[]

/** `count` is how many of the part belong to one piece. */
export const lineFromComponent = (
  { ChildProductID, ProductName, ProductPic = '', Spec = '', UnitID, IsZeroStock, Amount, Price = 0 }: ProductComponent,
): CartLine =>
  ({ ProductID: ChildProductID, ProductName, ProductPic, BarCode: '', Spec, UnitID, IsZeroStock, count: Amount, price: Price })

/** The lines and the recipe for a product and its parts. The parts are used up for the product, or with `isDisassembly` the reverse. */
export const assemblyFromProduct = (
  { product: [goods], componentList }: { product: [ProductFromPage], componentList: ProductComponent[] },
  isDisassembly: boolean,
) => {
  // Leave out the stock from the product's page: it covers all warehouses. That of the chosen warehouse is read later.
  const whole: CartLine[] = [{ ...goods, Amount: undefined, count: 1, price: goods.RetailPrice }]
  const parts = componentList.map(lineFromComponent)
  const recipe: Recipe = [...whole, ...parts].map(({ ProductID, count }) => ({ ProductID, count }))
  return isDisassembly ? { used: whole, made: parts, recipe } : { used: parts, made: whole, recipe }
}

/** Multiplies the quantities of the recipe by `pieces`. Products that were added by hand keep their quantity. */
export const scaleToPieces = (lines: readonly CartLine[], recipe: Recipe, pieces: number) => lines.map(line => {
  const part = recipe.find(({ ProductID }) => ProductID === line.ProductID)
  return part ? { ...line, count: twoDecimal(multiplication(part.count, pieces), 4) } : line
})

export const totalGoodsValue = (lines: readonly CartLine[]) =>
  twoDecimal(sum(lines.map(({ price, count }) => multiplication(price, count))))

export const assemblyRefusal = ({ used, made }: Pick<AssemblyForm, AssemblySide>): Refusal | undefined => {
  if (!used.length || !made.length) return { text: txt('请至少添加一件货品') }
  if (used.some(({ ProductID }) => made.some(other => other.ProductID === ProductID))) return { text: txt('原货品与新货品不能是相同的货品') }
  if ([...used, ...made].some(({ count }) => !count)) return { text: txt('货品数量不能为0') }
  const short = linesBeyondStock(used.map(withGoodsMoney))
  return short.length ? { text: txt('库存数量不足，当前库存为'), short, mayBeOutdated: true } : undefined
}

const toAssembleItem = (Type: AssembleItem['Type']) => ({ ProductID, ProductName, UnitID, count, price }: CartLine): AssembleItem =>
  ({ ProductID, ProductName, UnitID, Amount: count, Price: price, Type })

export const assemblyToSend = ({ used, made, date, ...head }: AssemblyForm): NewAssembleInfo => ({
  data: {
    ...head, OrderDate: Math.floor(gettTime(transDate(date)) / 1000), OldTotalPrice: totalGoodsValue(used),
    NewTotalPrice: totalGoodsValue(made),
  },
  items: [...used.map(toAssembleItem(0)), ...made.map(toAssembleItem(1))],
})
