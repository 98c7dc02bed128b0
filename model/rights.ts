/** What the roles of employees allow. App and server exchange these numbers. */
export const Right = {
  // Documents of sales, purchases and funds
  seeSales: 1,
  /** The home screen's sales figures count only the user's own sales. */
  ownSalesFigures: 2,
  seeAllSales: 3,
  editSales: 4,
  deleteSales: 62,
  seePurchases: 5,
  seeAllPurchases: 7,
  editPurchases: 8,
  deletePurchases: 63,
  seeFunds: 9,
  seeAllFunds: 11,
  editFunds: 12,
  deleteFunds: 64,

  // Creating documents
  billSales: 15,
  sell: 16,
  takeSalesReturn: 17,
  receivePayment: 18,
  billPurchases: 19,
  purchase: 20,
  returnPurchase: 21,
  pay: 22,
  otherIncome: 24,
  otherExpense: 25,
  changePrice: 50,

  // Reservation orders
  seeReservations: 47,
  /** Employees with this right see only their own reservations; managers see all. */
  ownReservations: 48,
  reserve: 51,
  deleteReservation: 65,

  // Goods and stock
  chooseGoodsCategory: 13,
  editGoods: 14,
  checkStock: 31,
  seeStockChecks: 32,
  reportLoss: 43,
  seeWholesalePrice: 45,
  seeStockCost: 46,
  seePurchasePrice: 52,
  seeAgentPrice: 53,

  // Customers and suppliers
  seeCustomers: 26,
  seeAllCustomers: 28,
  editCustomer: 29,
  deleteCustomer: 30,
  seeSuppliers: 59,
  editSupplier: 60,
  deleteSupplier: 61,

  // Statistics
  statistics: 33,
  incomeAnalysis: 34,
  expenseAnalysis: 35,
  salesStatistics: 36,
  purchaseStatistics: 37,
  profitStatistics: 38,
  salesPerformance: 39,
  memberConsumption: 40,
  memberRecharge: 41,
  stockWarnings: 57,
  lossStatistics: 58,
} as const

/**
 * Owners (role 1) and managers may do everything, others what `roleStr` lists. Without a `right` it returns whether the user
 * is an owner or a manager.
 */
export const rolejudge = (
  role: number | string | undefined,
  isMaster: boolean | undefined,
  roleStr: string | undefined,
  right?: number | string,
) =>
  Number(role) === 1 || isMaster === true || Boolean(Number(right) && roleStr?.split(',').some(held => Number(held) === Number(right)))
