import { Right } from '#model/rights.ts'
import type { ProductCheckStock, ScrapOrder } from '#model/stock.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { detailTxt, textOverflow, translateTxt } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { httpProduct } from '#src/datas/product.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { formatTime } from '#src/utils/dates.ts'
import { removeComma } from '#src/utils/texts.ts'
import { txt } from '#src/utils/txt.ts'
import { createRowMapper, mapReplyRows, type DocumentList } from '../documentList.ts'
import { parseDocumentNumber } from './queries.ts'

/** Not rounded: half a kilo must not become 0. */
const quantityText = (count: number) => detailTxt('数量', count)

/** Losses are valued at cost, which only users with this right may see. */
const visibleStockValue = (money: number) => may(Right.seeStockCost) ? money : undefined

const createDocumentNumberSearch = (listKey: string) => ({
  key: listKey,
  fields: [{ text: '', hint: txt('单据号'), isNumber: true, isDocument: (text: string) => parseDocumentNumber(text) > 0 }],
}) as const

const toCheckRow = createRowMapper<ProductCheckStock>(check => ({
  id: check.OrderID,
  group: check.OrderDate.slice(0, 10),
  title: check.OperatorName ?? '',
  notes: [`PDD${check.OrderID}`, textOverflow(removeComma(check.ProductNames), 10)],
  amount: visibleStockValue(check.TotalProfitAndLossMoney),
  amountNote: quantityText(check.TotalProfitAndLossAmount),
}), ({ OrderID, ID }) => pageUrl('/pages/detail/inventory/inventory', { orderID: OrderID, ID }))

export const stockChecks: DocumentList = {
  text: txt('盘点单'),
  search: createDocumentNumberSearch('PDD'),
  isGrouped: true,
  sumLabel: () => txt('盈亏总计'),
  add: { text: txt('盘点'), right: Right.checkStock, open: () => navigateTo('/pages/detail/inventory/inventory') },
  read: async ({ Page, PageSize, startDate, endDate, text }) => mapReplyRows(await httpProduct.postProductCheckStockPageList({
    Page, PageSize, OrderID: parseDocumentNumber(text), StartDate: startDate && `${startDate} 00:00:00`, EndDate: endDate && `${endDate} 23:59:59`,
    OperatorID: 0, StoreID: storage.get('loginInfo')?.StoreID ?? 0, LabelID: '', SupplierName: '', CustomerName: '',
  }), toCheckRow),
}

const toLossRow = createRowMapper<ScrapOrder>(loss => ({
  id: loss.ScrapOrderID,
  group: loss.OptionalDate.slice(0, 10),
  title: goodsName(loss),
  notes: [loss.OperatorName ?? ''],
  amount: visibleStockValue(loss.LossMoney),
  amountNote: quantityText(loss.ScrapCount),
}), loss => {
  storage.set('scrapOrderItem', { ...loss, Created: formatTime(new Date(loss.Created * 1000)).slice(0, 16) })
  return pageUrl('/pages/goods/reportLoss/reportLoss', { ScrapOrderID: loss.ScrapOrderID })
})

export const losses: DocumentList = {
  text: txt('报损单'),
  search: createDocumentNumberSearch('BS'),
  isGrouped: true,
  sumLabel: ({ Count = 0, Sum }) => `${detailTxt('总计数量', Count)}${Sum === undefined ? '' : ` ${translateTxt('金额')}`}`,
  read: async ({ Page, PageSize, startDate, endDate, text }) => {
    const { Data, ...answer } = await httpProduct.postProductScrapPageList({
      Page, PageSize, Start: startDate, End: endDate, OrderID: parseDocumentNumber(text), OperaterID: 0, ProductName: '', ScrapTypeID: 0,
    })
    const reasons = Data?.ScrapStatScrapTypeList ?? []
    const sums = {
      Count: sum(reasons.map(({ ScrapCount }) => ScrapCount)), Sum: visibleStockValue(sum(reasons.map(({ LossMoney }) => LossMoney))),
    }
    return mapReplyRows({ ...answer, ...sums, Data: Data?.ScrapOrderStatList }, toLossRow)
  },
}
