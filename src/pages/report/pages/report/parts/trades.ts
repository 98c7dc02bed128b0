import { httpStat } from '#src/datas/stat.ts'
import { txt } from '#src/utils/written.ts'

/** What the statistics of sales and of purchases have of their own. */
export const trades = {
  sale: {
    report: 'saleCount', amount: txt('销售额'), count: txt('销售笔数'),
    read: httpStat.getSalesMonth, detail: '/pages/report/pages/report/saleCount/detail',
  },
  purchase: {
    report: 'purchaseCount', amount: txt('采购额'), count: txt('采购笔数'),
    read: httpStat.getPurchaseCountList, detail: '/pages/report/pages/report/purchaseCount/detail',
  },
} as const

export type TradeKind = keyof typeof trades
