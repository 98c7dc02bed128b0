/*
 * Gives tests a store in memory whose books already hold something to count, and builds document
 * lines for requests to it. The customer, supplier, product and service are created through the
 * API, while card money and points are written straight to the balances, without a request. The
 * ids are returned together with everything that `startTestStore` offers.
 */
import { cents } from '#model/rounding.ts'
import { findMainWarehouseID } from '#server/ledger/documentReferences.ts'
import { balanceOf, setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { startTestStore } from '#server/testing/testStore.ts'

/** A line of a document, as the app sends it. */
export const createLine = (ProductID: number, Amount: number, Price: number, extraFields = {}) =>
  ({ ProductID, Amount, Price, TotalPrice: cents(Amount * Price), TotalPriceFinal: cents(Amount * Price), ...extraFields })

/** A store with a member, a supplier, a product with stock, a service and money. `readBalances` returns all their balances. */
export const startFilledTestStore = async () => {
  const store = startTestStore()
  const { api, db, StoreID } = store
  const storeContext = { db, StoreID }
  // The new record's id is the reply's `Data`. A reply without `Data` gives NaN here, not an
  // error.
  const addRecord = async (path: string, record: object) => Number((await api('POST', path, record)).Data)

  await api('PUT', '/customer/member/setting', { DiscountLevel1: 9.8, ISDiscount: 1, ISPoint: 1, Point: 1, PointPay: 2, PointMax: 5000 })
  const customer = await addRecord('/customer', { Name: '张三', MemberLevel: 1 })
  const supplier = await addRecord('/supplier', { SupplierName: '景德镇瓷厂' })
  const goods = await addRecord('/product', { ProductName: '茶杯', Amount: 100, UnitCost: 4, RetailPrice: 10, Status: 1 })
  const service = await addRecord('/product', { ProductName: '送货上门', IsZeroStock: 1, RetailPrice: 20, Status: 1 })
  // Looks only among this store's accounts, and returns 0 if none has that name.
  const findAccountID = (name: string) => db.get<{ SettleAccountID: number }>(
    'select SettleAccountID from settleaccount where StoreID = ? and SettleAccountName = ?',
    StoreID, name,
  )?.SettleAccountID ?? 0
  const cash = findAccountID('现金')
  const bank = findAccountID('银行卡')
  setCurrentBalance(storeContext, 'card', customer, 0, 200)
  setCurrentBalance(storeContext, 'points', customer, 0, 1000)

  // Reads the database at each call, so a test can compare the results from before and after a
  // request. `card` and `points` are kept under the customer's id.
  const readBalances = () => ({
    stock: balanceOf(storeContext, 'stock', goods, findMainWarehouseID(db, StoreID)),
    customer: balanceOf(storeContext, 'customer', customer),
    supplier: balanceOf(storeContext, 'supplier', supplier),
    cash: balanceOf(storeContext, 'account', cash),
    bank: balanceOf(storeContext, 'account', bank),
    card: balanceOf(storeContext, 'card', customer),
    points: balanceOf(storeContext, 'points', customer),
  })
  return { ...store, storeContext, customer, supplier, goods, service, cash, bank, readBalances }
}
