import type { DocumentTypeCode } from '#model/document.ts'
import type { StockDocumentQuery, StockInOutQuery, StockTransferQuery } from '#model/stock.ts'
import { gettTime } from '#src/utils/dates.ts'

/** Filters for the list of stock documents; 0 or an empty text means no filter. */
export interface StockFilter {
  OrderID: string
  WarehouseID: number
  OutWarehouseID: number
  InWarehouseID: number
  OperatorID: number
  Source: DocumentTypeCode | ''
  startDate: string
  endDate: string
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    stockFilter: StockFilter
  }
}

export const noFilter: StockFilter = {
  OrderID: '', WarehouseID: 0, OutWarehouseID: 0, InWarehouseID: 0, OperatorID: 0, Source: '', startDate: '', endDate: '',
}

const toUnixSeconds = (day: string) => day ? gettTime(day) / 1000 : 0

const toStockDocumentQuery = ({ OrderID, OperatorID, startDate, endDate }: StockFilter): Omit<StockDocumentQuery, 'Status' | 'Page' | 'PageSize'> => ({
  StoreID: 0, OrderID: OrderID || '0', OperatorID, StartDate: toUnixSeconds(startDate), EndDate: toUnixSeconds(endDate),
  OrderBy: 0, OrderField: '', CreatedStartDate: 0, CreatedEndDate: 0,
})

export const transferQuery = (filter: StockFilter): Omit<StockTransferQuery, 'Page' | 'PageSize'> => ({
  ...toStockDocumentQuery(filter),
  Status: 1,
  OutWarehouseID: filter.OutWarehouseID, OutStatus: -1,
  InWarehouseID: filter.InWarehouseID, InStatus: -1,
})

/** `Status` 3 = waiting for confirmation, 0 = confirmed. */
export const inOutQuery = (filter: StockFilter, Status: 0 | 3): Omit<StockInOutQuery, 'Page' | 'PageSize'> =>
  ({ ...toStockDocumentQuery(filter), Status, WarehouseID: filter.WarehouseID || -1, Source: filter.Source })
