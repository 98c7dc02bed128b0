import { reports } from '#src/app/reports/reports.ts'
import type { Path } from '#src/runtime/routes.ts'
import { txt } from '#src/utils/written.ts'

/** `selected` is the key by which a page says that it is the current one. */
export interface MainTab {
  selected: 'index' | 'detail' | 'goods' | 'report' | 'products' | 'personal'
  pagePath: Path
  text: string
  icon: 'home' | 'detail' | 'billing' | 'report' | 'good' | 'personal'
}

const home: MainTab = { selected: 'index', pagePath: '/pages/index/index', text: txt('首页'), icon: 'home' }
const documents: MainTab = { selected: 'detail', pagePath: '/pages/detail/detail', text: txt('单据'), icon: 'detail' }
const billing: MainTab = { selected: 'goods', pagePath: '/pages/index/billing/billing', text: txt('开单'), icon: 'billing' }
const report: MainTab = { selected: 'report', pagePath: '/pages/report/pages/report/incomeAnalyze/incomeAnalyze', text: txt('统计'), icon: 'report' }
const goods: MainTab = { selected: 'products', pagePath: '/pages/goods/goods', text: txt('货品'), icon: 'good' }
const personal: MainTab = { selected: 'personal', pagePath: '/pages/personal/pages/personal/personal', text: txt('我的'), icon: 'personal' }

/** The bar at the foot of the main pages: with statistics, or with the goods for those who may not see them. */
export const tabBars = {
  boss: [home, documents, billing, report, personal],
  staff: [home, documents, billing, goods, personal],
}

/** Whether a page has a tab bar. */
export const isTab = (path: string) =>
  [home.pagePath, documents.pagePath, personal.pagePath, ...reports.map(({ url }) => url)].some(url => url === `/${path}`)
