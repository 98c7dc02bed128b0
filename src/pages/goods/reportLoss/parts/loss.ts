import type { Product } from '#model/goods.ts'
import { isInChargeOfWarehouse } from '#model/warehouseKeepers.ts'
import { cents } from '#model/rounding.ts'
import type { ScrapOrder, Warehouse } from '#model/stock.ts'
import type { Refusal } from '#src/app/document/refusals.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { txt } from '#src/utils/txt.ts'

export interface LossForm {
  count?: number
  ScrapTypeID: number
  OptionalDate: string
  /** 0 until the product's stock in each warehouse is known. */
  WarehouseID: number
}

type WarehouseStock = Pick<Warehouse, 'WarehouseID' | 'UserID' | 'KeeperName'> & { Amount: number }

/**
 * The warehouse that is selected at first: one that has the product in stock and, if possible, is looked after by the user.
 * Among several, the product's default warehouse is preferred. It is also selected if no warehouse has stock.
 */
export const findLikelyWarehouseID = (warehouses: readonly WarehouseStock[], defaultWarehouseID: number, userID?: number) => {
  const withStock = warehouses.filter(({ Amount }) => Amount > 0)
  const own = withStock.filter(warehouse => isInChargeOfWarehouse(warehouse, userID, false))
  const likely = own.length ? own : withStock
  return (likely.find(({ WarehouseID }) => WarehouseID === defaultWarehouseID) ?? likely[0])?.WarehouseID ?? defaultWarehouseID
}

/** `Amount` is the stock in the chosen warehouse. */
export const lossRefusal = ({ count, ScrapTypeID }: LossForm, { Amount }: Pick<Product, 'Amount'>): Refusal | undefined => {
  if (count === undefined) return { text: txt('请输入报损数量') }
  if (!count) return { text: txt('报损数量不能为0') }
  if (!ScrapTypeID) return { text: txt('请选择报损理由') }
  return count > Amount ? { text: txt('报损数量不能大于库存数量'), mayBeOutdated: true } : undefined
}

/** A loss is valued at the product's average cost. */
export const lossToSend = ({ count: ScrapCount = 0, ScrapTypeID, OptionalDate, WarehouseID }: LossForm, goods: Product): ScrapOrder => {
  const { ProductID, ProductName, UnitID, Amount: StoreCountBefore, UnitCost } = goods
  return {
    ScrapOrderID: 0, StoreID: 0, ProductID, ProductName, Status: 0, UnitID, StoreCountBefore, ScrapCount,
    StoreCountAfter: sum([StoreCountBefore, -ScrapCount]), LossMoney: cents(multiplication(ScrapCount, UnitCost)),
    ScrapTypeID, Operator: 0, Created: 0, OptionalDate, WarehouseID,
  }
}
