/*
 * Sets up a store for tests, with records added through the API and with opening balances of card
 * and points written straight to the ledger. The records come first because the balances refer to
 * the customer's ID. Tests get the IDs and a function that reads the balances they watch.
 */
import { cents } from '#model/rounding.ts'
import { mainWarehouse } from '#server/ledger/named.ts'
import { balanceOf, openingBalance } from '#server/ledger/opening.ts'
import { startTestStore } from '#server/testing/testing.ts'

/** Some goods on a bill, as phones send them. */
export const line = (ProductID: number, Amount: number, Price: number, more = {}) =>
  ({ ProductID, Amount, Price, TotalPrice: cents(Amount * Price), TotalPriceFinal: cents(Amount * Price), ...more })

/** A store with a member, a supplier, goods on stock, a service, and money, whose balances a test can read at a glance. */
export const openTestBooks = async () => {
  const store = startTestStore()
  const { api, db, StoreID } = store
  const books = { db, StoreID }
  // Returns the new record's ID. If the request is refused and sends no data, this is `NaN` and
  // not an error.
  const add = async (path: string, record: object) => Number((await api('POST', path, record)).Data)

  await api('PUT', '/customer/member/setting', { DiscountLevel1: 9.8, ISDiscount: 1, ISPoint: 1, Point: 1, PointPay: 2, PointMax: 5000 })
  const customer = await add('/customer', { Name: '张三', MemberLevel: 1 })
  const supplier = await add('/supplier', { SupplierName: '景德镇瓷厂' })
  const goods = await add('/product', { ProductName: '茶杯', Amount: 100, UnitCost: 4, RetailPrice: 10, Status: 1 })
  const service = await add('/product', { ProductName: '送货上门', IsZeroStock: 1, RetailPrice: 20, Status: 1 })
  // These accounts aren't added here, so they must already exist in the new store. A name that
  // isn't found gives 0.
  const accountNamed = (name: string) => db.get<{ SettleAccountID: number }>(
    'select SettleAccountID from settleaccount where StoreID = ? and SettleAccountName = ?',
    StoreID, name,
  )?.SettleAccountID ?? 0
  const cash = accountNamed('现金')
  const bank = accountNamed('银行卡')
  openingBalance(books, 'card', customer, 0, 200)
  openingBalance(books, 'points', customer, 0, 1000)

  // Reads the ledger anew at each call, so a test can compare the balances before and after a
  // bill.
  const balances = () => ({
    stock: balanceOf(books, 'stock', goods, mainWarehouse(db, StoreID)),
    customer: balanceOf(books, 'customer', customer),
    supplier: balanceOf(books, 'supplier', supplier),
    cash: balanceOf(books, 'account', cash),
    bank: balanceOf(books, 'account', bank),
    card: balanceOf(books, 'card', customer),
    points: balanceOf(books, 'points', customer),
  })
  return { ...store, books, customer, supplier, goods, service, cash, bank, balances }
}
