import { Right } from '#model/rights.ts'
import type { StoreRole } from '#model/store.ts'

/** The manager (店长) has all rights, except for what only the owner may do. */
export const masterRoleID = 1

/** Includes the documents and customers of colleagues, because each salesperson at the counter serves all customers. */
const salesRights = [
  Right.seeSales, Right.seeAllSales, Right.billSales, Right.sell, Right.takeSalesReturn, Right.receivePayment,
  Right.seeReservations, Right.reserve, Right.seeCustomers, Right.seeAllCustomers,
]
const purchaseRights = [
  Right.seePurchases, Right.billPurchases, Right.purchase, Right.returnPurchase, Right.pay,
  Right.seeSuppliers, Right.editSupplier, Right.seePurchasePrice,
]
const stockRights = [
  Right.chooseGoodsCategory, Right.editGoods, Right.checkStock, Right.seeStockChecks, Right.reportLoss, Right.stockWarnings,
]
const accountingRights = [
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

const roles: readonly RoleRights[] = [
  { RoleID: masterRoleID, RoleName: '店长', rights: Object.values(Right) },
  { RoleID: 2, RoleName: '财务', rights: accountingRights },
  { RoleID: 3, RoleName: '采购员', rights: [
    ...purchaseRights, Right.ownSalesFigures, Right.seeAllPurchases, Right.editPurchases, Right.editGoods, Right.chooseGoodsCategory,
    Right.statistics, Right.stockWarnings,
  ] },
  { RoleID: 4, RoleName: '营业员', rights: [...salesRights, Right.ownSalesFigures] },
  { RoleID: 5, RoleName: '仓库管理员', rights: [...stockRights, Right.ownSalesFigures] },
  { RoleID: 6, RoleName: '销售主管', rights: [
    ...salesRights, Right.editSales, Right.changePrice, Right.seeWholesalePrice, Right.editCustomer,
    Right.statistics, Right.salesStatistics, Right.salesPerformance, Right.memberConsumption,
  ] },
]

export const storeRoles: StoreRole[] = roles.map(({ RoleID, RoleName }) => ({ RoleID, RoleName }))

/** Empty for users who joined by invitation and have no role yet. */
export const rightsOfRole = (RoleID: number): readonly number[] => roles.find(role => role.RoleID === RoleID)?.rights ?? []
