import { Right } from '#model/rights.ts'
import type { CustomerProfitRow, ProductProfitRow } from '#model/stat.ts'
import { may } from '#src/app/rights.ts'
import type { Path } from '#src/runtime/routes.ts'
import { txt } from '#src/utils/txt.ts'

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
  /** Its place in the plain list of reports, from 1; 0 = it isn't there. */
  number: number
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

/** Where the page of a report stands. */
const pageAndUrl = <Page extends string>(page: Page) => ({ page, url: `/pages/report/pages/report/${page}/${page}` as const })

const stockWarnings: Report = {
  ...pageAndUrl('reportInventoryWarning'), group: warehouse, text: txt('库存预警'), number: 10, menuRight: Right.stockWarnings,
}

/** In the order in which one opens in place of another that the person may not see. Those of a group share a strip of tabs. */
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

/** The report that opens when `page` is asked for: itself, else the first one that the person may see. */
export const handleReportJuge = (page: string) => {
  const allowed = reports.filter(({ right }) => may(right))
  return allowed.find(report => report.page === page) ?? allowed[0] ?? stockWarnings
}

/** Whether the person is shown a report; those without a right are open to everybody. */
export const mayOpenReport = ({ right, menuRight }: Report) => !right || may(right) || Boolean(menuRight && may(menuRight))

/** The plain list, in its order. */
export const listedReports = reports.filter(({ number }) => number).sort((one, other) => one.number - other.number)
