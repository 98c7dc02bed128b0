import { reports } from '#src/app/reports/reports.ts'
import type { Path } from '#src/runtime/routes.ts'
import { txt } from '#src/utils/txt.ts'

/** `selected` is the key that a page passes to `TabBar` to mark its own tab. */
export interface MainTab {
  selected: 'index' | 'detail' | 'goods' | 'report' | 'products' | 'personal'
  pagePath: Path
  text: string
  icon: 'home' | 'detail' | 'billing' | 'report' | 'good' | 'personal'
}

const home: MainTab = { selected: 'index', text: txt('首页'), icon: 'home', pagePath: '/pages/index/index' }
const documents: MainTab = { selected: 'detail', text: txt('单据'), icon: 'detail', pagePath: '/pages/detail/detail' }
const billing: MainTab = { selected: 'goods', text: txt('开单'), icon: 'billing', pagePath: '/pages/index/billing/billing' }
const report: MainTab = { selected: 'report', text: txt('统计'), icon: 'report', pagePath: '/pages/report/pages/report/incomeAnalyze/incomeAnalyze' }
const goods: MainTab = { selected: 'products', text: txt('货品'), icon: 'good', pagePath: '/pages/goods/goods' }
const personal: MainTab = { selected: 'personal', text: txt('我的'), icon: 'personal', pagePath: '/pages/personal/pages/personal/personal' }

/** The tabs at the bottom of the main pages. Employees who may not see reports get the products instead. */
export const tabBars = {
  boss: [home, documents, billing, report, personal],
  staff: [home, documents, billing, goods, personal],
}

export const hasTabBar = (path: string) =>
  [home.pagePath, documents.pagePath, personal.pagePath, ...reports.map(({ url }) => url)].some(url => url === `/${path}`)
