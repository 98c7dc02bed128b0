import { Right } from '#model/rights.ts'
import type { CustomerProfitRow, ProductProfitRow } from '#model/stat.ts'
import { may } from '#src/app/rights.ts'
import type { Path } from '#src/runtime/routes.ts'
import { txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The report that was chosen last. */
    currentReportType: { currentType: { id: number, name: string, page: string }, currentIndex: number }
    /** The row of a profit report whose documents are shown. */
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
  /** The position in the list of all reports, from 1; 0 = not in the list. */
  number: number
  /** The right to see the report. Without one, everyone may open it, but `handleReportJuge` leads only the owner and managers there. */
  right?: number
  /** The right to see the report in the statistics menu, if it isn't `right`; 0 = everyone. */
  menuRight?: number
}

const finance: Group = { name: txt('财务报表'), icon: 'financial-statements' }
const sales: Group = { name: txt('销售报表'), icon: 'sales-report' }
const purchases: Group = { name: txt('采购报表'), icon: 'purchase-report' }
const members: Group = { name: txt('会员报表'), icon: 'membership-report' }
const warehouse: Group = { name: txt('仓库报表'), icon: 'warehouse-report' }
export const reportGroups = [finance, sales, purchases, members, warehouse]

const pageAndUrl = <Page extends string>(page: Page) => ({ page, url: `/pages/report/pages/report/${page}/${page}` as const })

const stockWarnings: Report = {
  ...pageAndUrl('reportInventoryWarning'), group: warehouse, text: txt('库存预警'), number: 10, menuRight: Right.stockWarnings,
}

/**
 * In order of preference: users who may not see a report get the first one that they may see. Reports of the same group
 * share a strip of tabs.
 */
export const reports: Report[] = [
  { ...pageAndUrl('incomeAnalyze'), group: finance, text: txt('收入统计'), number: 1, right: Right.incomeAnalysis },
  { ...pageAndUrl('expenseAnalyze'), group: finance, text: txt('支出统计'), number: 2, right: Right.expenseAnalysis },
  { ...pageAndUrl('saleCount'), group: sales, text: txt('销售统计'), number: 3, right: Right.salesStatistics },
  { ...pageAndUrl('purchaseCount'), group: purchases, text: txt('采购统计'), number: 4, right: Right.purchaseStatistics },
  { ...pageAndUrl('profitStat'), group: finance, text: txt('利润统计'), number: 5, right: Right.profitStatistics },
  { ...pageAndUrl('saleAchieveStat'), group: sales, text: txt('销售业绩'), number: 6, right: Right.salesPerformance },
  { ...pageAndUrl('memberConsumptionStat'), group: members, text: txt('会员消费'), number: 7, right: Right.memberConsumption },
  { ...pageAndUrl('memberChargeStat'), group: members, text: txt('会员充值'), number: 8, right: Right.memberRecharge },
  stockWarnings,
  { ...pageAndUrl('reportLossStat'), group: warehouse, text: txt('报损统计'), number: 9, right: Right.reportLoss, menuRight: Right.lossStatistics },
  { ...pageAndUrl('goodsCount'), group: sales, text: txt('货品统计'), number: 0, menuRight: 0 },
]

/** Returns the preferred report or, if the user may not see it, the first one that they may see. */
export const handleReportJuge = (preferredPage: string): Report => {
  const allowed = reports.filter(({ right }) => may(right))
  return allowed.find(report => report.page === preferredPage) ?? allowed[0] ?? stockWarnings
}

/** Reports without a `right` are open to everyone. */
export const mayOpenReport = ({ right, menuRight }: Report) => !right || may(right) || Boolean(menuRight && may(menuRight))

/** The list of all reports, sorted by `number`. */
export const listedReports = reports.filter(({ number }) => number).sort((one, other) => one.number - other.number)
