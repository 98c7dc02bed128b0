import { computed } from 'vue'
import type { DocumentTypeCode } from '#model/document.ts'
import { useWarehouses } from '#src/app/document/warehouses.ts'
import { sourceNames, stockDirectionFor } from '#src/app/goods/stockDirections.ts'
import { useRecord } from '#src/app/record.ts'
import { useAutoRefresh, usePage } from '#src/runtime/pages.ts'
import { inOutQuery, noFilter } from './stockFilter.ts'

const isDocumentTypeCode = (code: string): code is DocumentTypeCode => code in sourceNames

/**
 * Reads the products of one document that wait for confirmation in one warehouse. If none are left, `record.trouble` says
 * that all are done.
 */
export const useWaitingDocument = () => {
  const page = usePage()
  const { orderType, source = '', orderID = '' } = page.options
  const warehouseID = Number(page.options.warehouseID ?? 0)
  const direction = stockDirectionFor(orderType)
  page.title = direction.title
  const Source = isDocumentTypeCode(source) ? source : ''

  const record = useRecord(async () => {
    const { Data, ...reply } = await direction.readWaiting({
      ...inOutQuery({ ...noFilter, OrderID: orderID, WarehouseID: warehouseID, Source }, 3),
      Page: 1, PageSize: 1,
    })
    return { ...reply, Data: Data?.[0] }
  }, { notFoundText: direction.done })
  useAutoRefresh(record.load)
  /** Missing if someone else has confirmed everything since it was read. */
  const waiting = computed(() => record.trouble === direction.done ? undefined : record.item)
  return { stockDirection: direction, record, waiting, warehouseID, warehouses: useWarehouses() }
}
