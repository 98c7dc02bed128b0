import type { PurchaseGoodsRow, SalesGoodsRow } from '#model/stat.ts'
import { httpStat } from '#src/datas/stat.ts'
import { txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The product whose documents are shown. `date` is the month or year in which the period ends. */
    detailFlow: SalesGoodsRow & { date: string }
  }
}

/** Purchases have other names for the same fields. */
const purchaseRowToSalesRow = (
  { Img: ProductPic, ProductCount: SalesCount, PriceCount: TotalPrice, ...goods }: PurchaseGoodsRow,
): SalesGoodsRow => ({ ...goods, ProductPic, SalesCount, TotalPrice })

const fetchPurchasedGoods = async (start: string, end: string) => {
  const { Data, ...reply } = await httpStat.getPurchaseProductList(start, end)
  return { ...reply, Data: Data?.map(purchaseRowToSalesRow) }
}

/**
 * How the reports of sales and purchases differ. Each has three pages: `report`, then its products (`goods`), then the
 * documents of one product (`flow`).
 */
export const trades = {
  sale: {
    report: {
      name: 'saleCount', amount: txt('销售额'), count: txt('销售笔数'),
      read: httpStat.getSalesMonth, next: '/pages/report/pages/report/saleCount/detail',
    },
    goods: {
      name: 'saleGoods', title: txt('销售统计详情'), traded: txt('出售'),
      read: httpStat.getProductMonth, next: '/pages/report/pages/report/saleCount/detailFlow',
    },
    flow: {
      name: 'saleFlow', title: txt('货品销售流水'), codes: ['XSD', 'XTD'], due: txt('折后应收'),
      read: httpStat.getProductFlowMonth,
    },
  },
  purchase: {
    report: {
      name: 'purchaseCount', amount: txt('采购额'), count: txt('采购笔数'),
      read: httpStat.getPurchaseCountList, next: '/pages/report/pages/report/purchaseCount/detail',
    },
    goods: {
      name: 'purchaseGoods', title: txt('采购统计详情'), traded: txt('采购'),
      read: fetchPurchasedGoods, next: '/pages/report/pages/report/purchaseCount/detailFlow',
    },
    flow: {
      name: 'purchaseFlow', title: txt('货品采购流水'), codes: ['JHD', 'JTD'], due: txt('折后应付'),
      read: httpStat.getPurchaseProductFlowList,
    },
  },
} as const

export type TradeKind = keyof typeof trades
