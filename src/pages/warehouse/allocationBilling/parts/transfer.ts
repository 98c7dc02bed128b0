import type { StockTransferInfo, Warehouse } from '#model/stock.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import { linesBeyondStock, type Refusal } from '#src/app/document/refusals.ts'
import { withGoodsMoney } from '#src/app/document/lines.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { gettTime, transDate } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

export interface TransferForm {
  date: string
  /** 0 = not selected yet. */
  OutWarehouseID: number
  InWarehouseID: number
  OperatorID: number
  /** `Amount` is the stock in the warehouse that the products leave. */
  lines: CartLine[]
  Cost: number
  SettleAccountID: number
  Desc: string
}

type TransferWarehouses = Pick<TransferForm, 'OutWarehouseID' | 'InWarehouseID'>

/**
 * The two warehouses after one of them was selected. They can't be the same: selecting the other one's warehouse swaps them.
 * If there are only two, selecting one also sets the other.
 */
export const withChosenWarehouse = (transfer: TransferWarehouses, field: keyof TransferWarehouses, chosenID: number, warehouses: readonly Pick<Warehouse, 'WarehouseID'>[]): TransferWarehouses => {
  const otherField = field === 'OutWarehouseID' ? 'InWarehouseID' : 'OutWarehouseID'
  const rest = warehouses.filter(({ WarehouseID }) => WarehouseID !== chosenID)
  const only = rest.length === 1 ? rest[0]?.WarehouseID ?? 0 : 0
  const facing = transfer[otherField] === chosenID ? transfer[field] : transfer[otherField]
  return { ...transfer, [field]: chosenID, [otherField]: facing || only }
}

/** Why the transfer can't be saved. `goods` names the products without enough stock. */
export const transferRefusal = ({ OutWarehouseID, InWarehouseID, lines }: TransferForm): Refusal & { goods?: string } | undefined => {
  if (!OutWarehouseID) return { text: txt('请选择调出仓库') }
  if (!InWarehouseID) return { text: txt('请选择仓库') }
  if (!lines.length) return { text: txt('请至少添加一件货品') }
  if (lines.some(({ count }) => !count)) return { text: txt('货品数量不能为0') }
  const short = linesBeyondStock(lines.map(withGoodsMoney))
  return short.length ? { text: txt('库存不足！'), goods: short.map(line => `【${goodsName(line)}】`).join(''), mayBeOutdated: true } : undefined
}

export const transferToSend = ({ date, lines, ...head }: TransferForm): StockTransferInfo => ({
  StockTransfer: {
    ...head,
    OrderDate: Math.floor(gettTime(transDate(date)) / 1000),
    ProductNames: lines.map(({ ProductName }) => ProductName).join(','),
  },
  StockTransferItems: lines.map(({ ProductID, ProductName, UnitID, count }, ItemID) =>
    ({ ItemID, ProductID, ProductName, UnitID, Amount: count, OldAmount: count })),
})
