import { Right } from '#model/rights.ts'
import type { CustomerProfitRow, ProductProfitRow } from '#model/stat.ts'
import { may } from '#src/app/rights.ts'
import type { Path } from '#src/runtime/routes.ts'
import { txt } from '#src/utils/written.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The report that was chosen last. */
    currentReportType: { currentType: { id: number, name: string, page: string }, currentIndex: number }
    /** The row of a profit report whose documents are looked at. */
    currentItem: CustomerProfitRow | ProductProfitRow
  }
}

interface Group {
  name: string
  icon: string
}

export interface Report {
  page: string
  url: Path
  group: Group
  text: string
  /** Without one only owners and masters are led there. */
  right?: number
  /** The statistics menu's own permission, where it has another one; 0 = open for everybody. */
  menuRight?: number
}

const finance: Group = { name: txt('财务报表'), icon: 'financial-statements' }
const sales: Group = { name: txt('销售报表'), icon: 'sales-report' }
const purchases: Group = { name: txt('采购报表'), icon: 'purchase-report' }
const members: Group = { name: txt('会员报表'), icon: 'membership-report' }
const warehouse: Group = { name: txt('仓库报表'), icon: 'warehouse-report' }
export const reportGroups = [finance, sales, purchases, members, warehouse]

const stockWarnings: Report = {
  page: 'reportInventoryWarning', url: '/pages/report/pages/report/reportInventoryWarning/reportInventoryWarning', group: warehouse, text: txt('库存预警'),
  menuRight: Right.stockWarnings,
}

/** In the order in which one opens in place of another that the person may not see. Those of a group share a strip of tabs. */
export const reports: Report[] = [
  { page: 'incomeAnalyze', url: '/pages/report/pages/report/incomeAnalyze/incomeAnalyze', group: finance, text: txt('收入统计'), right: Right.incomeAnalysis },
  { page: 'expenseAnalyze', url: '/pages/report/pages/report/expenseAnalyze/expenseAnalyze', group: finance, text: txt('支出统计'), right: Right.expenseAnalysis },
  { page: 'saleCount', url: '/pages/report/pages/report/saleCount/saleCount', group: sales, text: txt('销售统计'), right: Right.salesStatistics },
  { page: 'purchaseCount', url: '/pages/report/pages/report/purchaseCount/purchaseCount', group: purchases, text: txt('采购统计'), right: Right.purchaseStatistics },
  { page: 'profitStat', url: '/pages/report/pages/report/profitStat/profitStat', group: finance, text: txt('利润统计'), right: Right.profitStatistics },
  { page: 'saleAchieveStat', url: '/pages/report/pages/report/saleAchieveStat/saleAchieveStat', group: sales, text: txt('销售业绩'), right: Right.salesPerformance },
  {
    page: 'memberConsumptionStat', url: '/pages/report/pages/report/memberConsumptionStat/memberConsumptionStat', group: members, text: txt('会员消费'),
    right: Right.memberConsumption,
  },
  { page: 'memberChargeStat', url: '/pages/report/pages/report/memberChargeStat/memberChargeStat', group: members, text: txt('会员充值'), right: Right.memberRecharge },
  stockWarnings,
  {
    page: 'reportLossStat', url: '/pages/report/pages/report/reportLossStat/reportLossStat', group: warehouse, text: txt('报损统计'),
    right: Right.reportLoss, menuRight: Right.lossStatistics,
  },
  { page: 'goodsCount', url: '/pages/report/pages/report/goodsCount/goodsCount', group: sales, text: txt('货品统计'), menuRight: 0 },
]

/** The report that opens when `page` is asked for: itself, else the first one that the person may see. */
export const handleReportJuge = (page: string) => {
  const allowed = reports.filter(({ right }) => may(right))
  return allowed.find(report => report.page === page) ?? allowed[0] ?? stockWarnings
}

/** Whether the person is shown a report; those without a right are open to everybody. */
export const mayOpen = ({ right, menuRight }: Report) => !right || may(right) || Boolean(menuRight && may(menuRight))

/** In the order in which they are numbered. */
export const listedReports = [
  'incomeAnalyze', 'expenseAnalyze', 'saleCount', 'purchaseCount', 'profitStat', 'saleAchieveStat', 'memberConsumptionStat', 'memberChargeStat', 'reportLossStat', 'reportInventoryWarning',
].flatMap(name => reports.find(({ page }) => page === name) ?? [])
