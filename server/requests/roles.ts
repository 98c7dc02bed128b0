import { Right } from '#model/rights.ts'
import type { StoreRole } from '#model/store.ts'

/** Who holds it may do everything in the store but remove it. */
export const masterRole = 1

/** Whoever comes to the counter is served by whoever stands there. */
const sell = [
  Right.seeSales, Right.seeAllSales, Right.billSales, Right.sell, Right.takeSalesReturn, Right.receivePayment,
  Right.seeReservations, Right.reserve, Right.seeCustomers, Right.seeAllCustomers,
]
const buy = [
  Right.seePurchases, Right.billPurchases, Right.purchase, Right.returnPurchase, Right.pay,
  Right.seeSuppliers, Right.editSupplier, Right.seePurchasePrice,
]
const keepStock = [
  Right.chooseGoodsCategory, Right.editGoods, Right.checkStock, Right.seeStockChecks, Right.reportLoss, Right.stockWarnings,
]
const keepBooks = [
  Right.seeSales, Right.seeAllSales, Right.seePurchases, Right.seeAllPurchases, Right.seeFunds, Right.seeAllFunds, Right.editFunds,
  Right.editSales, Right.editPurchases, Right.changePrice, Right.billSales, Right.receivePayment, Right.billPurchases, Right.pay,
  Right.otherIncome, Right.otherExpense,
  Right.seeCustomers, Right.seeAllCustomers, Right.seeSuppliers, Right.seePurchasePrice, Right.seeStockCost,
  Right.statistics, Right.incomeAnalysis, Right.expenseAnalysis, Right.salesStatistics, Right.purchaseStatistics, Right.profitStatistics,
  Right.salesPerformance, Right.memberConsumption, Right.memberRecharge, Right.stockWarnings, Right.lossStatistics,
]

interface RoleRights extends StoreRole {
  rights: readonly number[]
}

/** What staff may be, in the order of their numbers from 1. */
const roles: readonly RoleRights[] = [
  { RoleID: masterRole, RoleName: '店长', rights: Object.values(Right) },
  { RoleID: 2, RoleName: '财务', rights: keepBooks },
  { RoleID: 3, RoleName: '采购员', rights: [
    ...buy, Right.ownSalesFigures, Right.seeAllPurchases, Right.editPurchases, Right.editGoods, Right.chooseGoodsCategory,
    Right.statistics, Right.stockWarnings,
  ] },
  { RoleID: 4, RoleName: '营业员', rights: [...sell, Right.ownSalesFigures] },
  { RoleID: 5, RoleName: '仓库管理员', rights: [...keepStock, Right.ownSalesFigures] },
  { RoleID: 6, RoleName: '销售主管', rights: [
    ...sell, Right.editSales, Right.changePrice, Right.seeWholesalePrice, Right.editCustomer,
    Right.statistics, Right.salesStatistics, Right.salesPerformance, Right.memberConsumption,
  ] },
]

export const storeRoles: StoreRole[] = roles.map(({ RoleID, RoleName }) => ({ RoleID, RoleName }))

/** The permission numbers of a role; none for people who joined by invitation and have no role yet. */
export const rightsOf = (RoleID: number): readonly number[] => roles.find(role => role.RoleID === RoleID)?.rights ?? []
