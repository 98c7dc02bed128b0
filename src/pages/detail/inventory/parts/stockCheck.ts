/*
 * Converts stock checks between the editable form and the server's records. A new check goes
 * through `fetchLinesForWarehouse` when its warehouse changes and through `stockCheckToSend` when
 * it is submitted. A saved one is read back by `fetchStockCheck`. Lines in both directions use
 * `withDifference`, so their differences are derived again whenever recorded or counted stock is
 * filled in.
 */
import type { Reply } from '#model/reply.ts'
import type { ProductCheckStock, ProductCheckStockDetail, ProductCheckStockInfo } from '#model/stock.ts'
import { fetchStockLookup } from '#src/app/document/warehouses.ts'
import { totalDifference, withDifference } from '#src/app/goods/counting.ts'
import type { CountedLine } from '#src/app/goods/goods.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { serverNow } from '#src/utils/clock.ts'
import { transDate } from '#src/utils/dates.ts'

export interface CheckForm {
  date: string
  /** 0 = not chosen yet. */
  WarehouseID: number
  OperatorID: number
  Remark: string
  lines: CountedLine[]
}

/**
 * Replaces the recorded stock in the lines by that of another warehouse. Quantities that were already counted stay. Returns
 * nothing if the server doesn't reply.
 */
export const fetchLinesForWarehouse = async (lines: readonly CountedLine[], WarehouseID: number) => {
  const stockOf = await fetchStockLookup(WarehouseID, lines)
  // Equal `realCount` and `depositCount` mark a line as not counted, so both take the new stock
  // and the time is renewed. A line with stock 5 and count 4 keeps the 4 and its time, and is then
  // compared with the new stock.
  return stockOf && lines.map(line => {
    const depositCount = stockOf(line)
    return withDifference({
      ...line,
      depositCount,
      ...line.realCount === line.depositCount && { realCount: depositCount, countedAt: serverNow() },
    })
  })
}

/**
 * Sends the age of each count instead of its time: a line counted 90,000 ms before `serverNow()`
 * gets `SecondsAgo` 90. Without `countedAt` it is taken as counted just now, which gives 0. The
 * difference is held as text in the line, so it is converted to a number.
 */
export const stockCheckToSend = ({ date, WarehouseID, OperatorID, Remark, lines }: CheckForm): ProductCheckStockInfo => {
  const { count, money } = totalDifference(lines)
  return {
    ProductCheckStock: {
      ID: 0, StoreID: 0, OrderID: 0, TotalOldStockAmount: 0, TotalNewStockAmount: 0,
      TotalProfitAndLossAmount: count, TotalProfitAndLossMoney: money,
      OperatorID, OrderDate: transDate(date), Remark, WarehouseID, ProductNames: lines.map(({ ProductName }) => ProductName).join(','),
    },
    ProductCheckStockDetails: lines.map(({
      ProductID, ProductName, ProductPic, BarCode, unitName = '', depositCount, realCount, cost, profitLossCount,
      countedAt = serverNow(), Description = '',
    }) => ({
      ID: 0, StoreID: 0, OrderID: 0, ProductID, ProductName, ProductPic, BarCode, UnitName: unitName,
      OldStockAmount: depositCount, NewStockAmount: realCount,
      CostPrice: cost, ProfitAndLossAmount: Number(profitLossCount), Remark: Description, ListRemark: '',
      SecondsAgo: Math.round((serverNow() - countedAt) / 1000),
    })),
  }
}

export interface CheckView {
  check: ProductCheckStock
  lines: CountedLine[]
}

/**
 * The stored detail supplies its unit by name, so `UnitID` is just 0. The blank difference fields
 * are placeholders that `withDifference` works out from the two quantities.
 */
const countedLineFromStored = ({
  ProductID, ProductName, ProductPic, BarCode, Spec = '', UnitName, OldStockAmount, NewStockAmount, CostPrice, Remark,
}: ProductCheckStockDetail) => withDifference({
  ProductID, ProductName, ProductPic, BarCode, Spec, UnitID: 0, unitName: UnitName, count: 0, price: 0,
  depositCount: OldStockAmount, realCount: NewStockAmount, cost: CostPrice, Description: Remark, profitLossCount: '', profitLossPrice: '',
})

export const fetchStockCheck = async (OrderID: number): Promise<Reply<CheckView>> => {
  const noFilter = { OperatorID: 0, StoreID: 0, StartDate: '', EndDate: '', LabelID: '', SupplierName: '', CustomerName: '' }
  // The head of the check comes from the paged list, narrowed by `OrderID` to a single row; its
  // lines need a request of their own. Neither depends on the other, so they run together.
  const [checks, lines] = await Promise.all([
    httpProduct.postProductCheckStockPageList({ ...noFilter, OrderID, Page: 1, PageSize: 1 }),
    httpProduct.getProductCheckDetail(OrderID),
  ])
  if (checks.ret !== 200) return toRefusal(checks)
  if (lines.ret !== 200) return toRefusal(lines)
  const check = checks.Data?.[0]
  // If no check matches, the reply has `ret` 200 but no `Data`, so callers must test for `Data` as
  // well. A check without lines gives an empty array.
  return check ? { ret: 200, Data: { check, lines: (lines.Data ?? []).map(countedLineFromStored) } } : { ret: 200 }
}
