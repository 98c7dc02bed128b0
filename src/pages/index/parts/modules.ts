import { Right } from '#model/rights.ts'
import type { Url } from '#src/runtime/routes.ts'
import { txt } from '#src/utils/txt.ts'
import type { moduleIcons } from './moduleIcons.ts'

/** A link that users can choose for the home screen's grid. */
interface HomeModule {
  /** The chosen links are stored by their ids. `moduleIcons` has an icon for each id. */
  id: keyof typeof moduleIcons
  name: string
  path: Url
  /** An employee needs all of these rights. */
  rights?: readonly number[]
  masterOnly?: boolean
  /** Only shown if two-step stock is on. */
  stockDocument?: boolean
  /** Always on the grid, since it opens the page where users choose the others. */
  fixed?: boolean
}

const stockDocumentPath = '/pages/warehouse/warehouseDetail/warehouseDetail?orderType='

const modules: readonly HomeModule[] = txt([
  { id: 1, name: '货品维护', path: '/pages/goods/goods?isfocus=0' },
  { id: 2, name: '客户管理', path: '/pages/index/guest/guest', rights: [Right.seeCustomers] },
  { id: 3, name: '订单记录', path: '/pages/index/orderList/orderList', rights: [Right.seeReservations] },
  { id: 4, name: '销售统计', path: '/pages/report/pages/report/saleCount/saleCount', rights: [Right.salesStatistics, Right.statistics] },
  { id: 5, name: '利润统计', path: '/pages/report/pages/report/profitStat/profitStat', rights: [Right.profitStatistics, Right.statistics] },
  { id: 7, name: '报价管理', path: '/pages/personal/pages/personal/quotation/quotation' },
  { id: 8, name: '供应商', path: '/pages/index/supplier/supplier', masterOnly: true },
  { id: 9, name: '员工管理', path: '/pages/personal/pages/personal/userManage/userManage', masterOnly: true },
  { id: 10, name: '跟进记录', path: '/pages/personal/pages/personal/followCustomer/followCustomer' },
  { id: 11, name: '资金账户', path: '/pages/personal/pages/personal/account/account', masterOnly: true },
  { id: 12, name: '首页配置', path: '/pages/index/functionModule/functionModule', fixed: true },
  { id: 13, name: '仓库管理', path: '/pages/warehouse/warehouse' },
  { id: 14, name: '入库单据', path: `${stockDocumentPath}RKD`, stockDocument: true },
  { id: 15, name: '出库单据', path: `${stockDocumentPath}CKD`, stockDocument: true },
  { id: 16, name: '仓库调拨', path: `${stockDocumentPath}DBD` },
  { id: 17, name: '组合/拆分', path: '/pages/assemble/assemble' },
])

const defaultChoice = '1,2,3,4,5,6,7,8,9,10,11'

/** The links that the user may use, in the order of the grid. */
export const allowedModules = (isMaster: boolean, may: (right: number) => boolean) =>
  modules.filter(({ rights = [], masterOnly }) => isMaster || !masterOnly && rights.every(may))

/** Reads the stored choice, such as "1,4,10". */
export const parseChosenModules = (homePage?: string) => (homePage || defaultChoice).split(',').map(Number)

/** Sorts the chosen ids in the order of the grid. Those that the user may no longer use stay chosen. */
export const sortChosenModules = (chosen: readonly number[]) =>
  modules.flatMap(({ id, fixed }) => !fixed && chosen.includes(id) ? [id] : [])

export const gridModules = (offered: readonly HomeModule[], homePage: string | undefined, hasStockDocuments: boolean) => {
  const chosen = parseChosenModules(homePage)
  return offered.filter(({ id, fixed, stockDocument }) => (fixed || chosen.includes(id)) && (hasStockDocuments || !stockDocument))
}
