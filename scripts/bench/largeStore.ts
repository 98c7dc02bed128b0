import { join } from 'node:path'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { openDb } from '#server/data/db.ts'
import { upgradeDatabase } from '#server/serving/upgrade.ts'
import { createStore } from '#server/stores/createStore.ts'

export const linesPerSale = 20
export const totalSales = 50_000
export const totalGoods = 5000
/** This product is in three of ten sale lines. */
export const popularProductID = 1
const totalCustomers = 1000
/** This customer has one of ten sales. */
export const regularCustomerID = 3
const secondsBetweenSales = Math.floor(730 * 86_400 / totalSales)

/** Writes two years of a busy store into a new database: 1,000,000 sale lines with their movements. Returns the owner's token. */
export const buildLargeStore = (folder: string) => {
  const db = openDb(join(folder, 'store.db'))
  upgradeDatabase(db)
  const owner = addUser(db, { UserName: '王店长', Mobile: '13800000001' })
  const StoreID = createStore(db, owner, { ShopName: '大卖场' })
  const token = openSession(db, owner, StoreID)

  const numbersSql = (to: number) => `with recursive n (i) as (select 0 union all select i + 1 from n where i < ${to - 1})`
  // The products of a sale are spread over the whole table, as in a real store.
  const product = `iif(i % 10 < 3, ${popularProductID}, 1 + i * 7919 % ${totalGoods})`
  const order = `1 + i / ${linesPerSale}`
  const saleDateSql = (sale: string) =>
    `strftime('%Y-%m-%dT%H:%M:%S', unixepoch('now', 'localtime') - (${totalSales} - 1 - ${sale}) * ${secondsBetweenSales}, 'unixepoch')`
  const date = saleDateSql('i')
  const customer = `iif(i % 10 = 0, 0, i % ${totalCustomers})`

  db.exec('pragma cache_size = -1000000')
  db.transaction(() => db.exec(`
    ${numbersSql(totalGoods)} insert into product (StoreID, ProductName, UnitCost, RetailPrice, UnitID, Created)
      select ${StoreID}, '货品' || (i + 1), 5, 10, 1, '' from n;
    ${numbersSql(totalCustomers)} insert into customer (StoreID, Name, Created) select ${StoreID}, '客户' || (i + 1), '' from n;

    ${numbersSql(totalSales * linesPerSale)} insert into saleorderproduct (StoreID, OrderID, OrderProductID, ProductID, ProductName,
        ProductPic, BarCode, UnitID, Spec, Amount, Price, TotalPrice, TotalPriceFinal, Cost, Profit, CostDate)
      select ${StoreID}, ${order}, (${order}) * 10000 + i % ${linesPerSale}, ${product}, '货品' || (${product}),
        'uploadfile/1/picture.jpg', '6901234567892', 1, '500ml', 2, 10, 20, 20, 10, 10, ${saleDateSql(`i / ${linesPerSale}`)} from n;

    ${numbersSql(totalSales)} insert into salesorder (StoreID, OrderID, OrderDate, Created, OperatorID, WarehouseID, SettleAccountID,
        ProductNames, Count, TotalPrice, TotalPriceFinal, Pay, OpenAmount, CustomerID, CustomerName, Cost, Profit)
      select ${StoreID}, i + 1, ${date}, ${date}, ${owner}, 0, 1,
        '货品1,货品2,货品3', 40, 400, 400, 400, 0, ${regularCustomerID} + ${customer}, '客户' || (${customer}), 200, 200 from n;

    insert into posting (StoreID, Kind, OrderID, OrderDate, OperatorID, Counterparty, CounterpartyID, CounterpartyName)
      select StoreID, 'XSD', OrderID, OrderDate, OperatorID, 1, CustomerID, CustomerName from salesorder;
    insert into movement (StoreID, Kind, OrderID, Line, OrderDate, Account, ItemID, PlaceID, Units)
      select StoreID, 'XSD', OrderID, OrderProductID % 10000, OrderDate, 'stock', ProductID, 1, -20000
      from saleorderproduct join salesorder using (StoreID, OrderID)
      union all select StoreID, 'XSD', OrderID, ${linesPerSale}, OrderDate, 'account', 1, 0, 4000000 from salesorder;

    insert into movement (StoreID, Kind, OrderID, Line, OrderDate, Account, ItemID, PlaceID, Units, Price)
      select StoreID, 'QC', ProductID, 0, '2000-01-01T00:00:00', 'stock', ProductID, 1, 100000000000, 5 from product;
    insert into goodscost select StoreID, ItemID, OrderDate, 0, Price from movement where Price is not null;
    insert into balance select StoreID, Account, ItemID, PlaceID, sum(Units) from movement group by 1, 2, 3, 4;
    insert into lastnumber values (${StoreID}, 'XSD', ${totalSales});`))
  db.exec('pragma optimize = 0x10002')
  db.close()
  return token
}
