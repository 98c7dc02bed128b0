import type { StockInOut, StockTransfer, WaitingStock } from '#model/stock.ts'
import { sourceNames } from '#src/app/goods/stockDirections.ts'
import { fromToTxt, translateTxt } from '#src/app/language.ts'
import { pageUrl } from '#src/runtime/address.ts'
import type { Url } from '#src/runtime/routes.ts'
import { sum } from '#src/utils/compute.ts'

/** A transfer, a document that waits for confirmation, or a confirmed movement. */
export type StockRow = StockTransfer | WaitingStock | StockInOut

interface Warehouses {
  nameOf: (warehouseID?: number) => string
  keepingRefusal: (warehouseID?: number) => string | undefined
}

export const stockRowID = (row: StockRow) => 'Source' in row
  ? `${row.Source}${row.ROrderID} ${row.OrderID} ${row.OutWarehouseID ?? row.InWarehouseID}`
  : `DBD${row.OrderID}`

/** The texts of a row, and the page that a tap on it opens. */
export const toShownStockRow = (
  row: StockRow,
  { nameOf, keepingRefusal }: Warehouses,
): { title: string, note: string | string[], count?: number, isPart?: boolean, url: Url } => {
  if (!('Source' in row)) {
    return {
      title: fromToTxt(nameOf(row.OutWarehouseID), nameOf(row.InWarehouseID)),
      note: [`DBD${row.OrderID}`, row.ProductNames],
      url: pageUrl('/pages/warehouse/allocationDetail/allocationDetail', { orderID: row.OrderID }),
    }
  }
  const orderType = row.OutWarehouseID ? 'CKD' : 'RKD'
  const source = `${translateTxt(sourceNames[row.Source] ?? '')} ${row.Source}${row.ROrderID}`
  if (!('StockInOuItems' in row)) {
    return {
      title: `${orderType}${row.OrderID}`,
      note: [source, row.ProductNames],
      url: pageUrl('/pages/warehouse/doneOutInStockDetail/doneOutInStockDetail', { orderType, orderID: row.OrderID }),
    }
  }
  const warehouseID = row.OutWarehouseID ?? row.InWarehouseID
  // Users who look after the warehouse get the page to confirm the products, all others only see them.
  const page = keepingRefusal(warehouseID)
    ? '/pages/warehouse/waitOutInStockDetail/waitOutInStockDetail'
    : '/pages/warehouse/newOutOrInOrder/newOutOrInOrder'
  return {
    title: source,
    note: row.ProductNames,
    count: sum(row.StockInOuItems.map(({ Amount }) => Amount)),
    isPart: row.Status === 2,
    url: pageUrl(page, { orderType, source: row.Source, orderID: row.ROrderID, warehouseID }),
  }
}
