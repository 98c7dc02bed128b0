import type { StockTransferInfo, Warehouse } from '#model/stock.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import { linesBeyondStock, type Refusal } from '#src/app/document/refusals.ts'
import { withGoodsMoney } from '#src/app/document/lines.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { gettTime, transDate } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

/** A transfer as it is entered. */
export interface TransferForm {
  date: string
  /** 0 = none is chosen. */
  OutWarehouseID: number
  InWarehouseID: number
  OperatorID: number
  /** `Amount` is what lies in the outgoing warehouse. */
  lines: CartLine[]
  Cost: number
  SettleAccountID: number
  Desc: string
}

type TransferWarehouses = Pick<TransferForm, 'OutWarehouseID' | 'InWarehouseID'>

/**
 * Both ends after one of them was chosen. They are never the same: who chooses the other end's warehouse turns the way round.
 * Where there are only two, one leaves no choice for the other.
 */
export const withChosenWarehouse = (ends: TransferWarehouses, end: keyof TransferWarehouses, chosen: number, warehouses: readonly Pick<Warehouse, 'WarehouseID'>[]): TransferWarehouses => {
  const other = end === 'OutWarehouseID' ? 'InWarehouseID' : 'OutWarehouseID'
  const rest = warehouses.filter(({ WarehouseID }) => WarehouseID !== chosen)
  const only = rest.length === 1 ? rest[0]?.WarehouseID ?? 0 : 0
  const facing = ends[other] === chosen ? ends[end] : ends[other]
  return { ...ends, [end]: chosen, [other]: facing || only }
}

/** What speaks against saving; goods that run short are named. */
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
