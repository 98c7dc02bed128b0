/**
 * SQL for a table of sales, purchases or their returns. `SettledBy` is the receipt or payment that settled the document. The
 * index includes the `indexedColumns`, so that totals over years needn't read the table.
 */
const createOrdersTableSql = (table: string, party: 'CustomerID' | 'SupplierID', columns: string, indexedColumns = 'TotalPriceFinal') => `
  create table if not exists ${table} (
    StoreID integer not null,
    OrderID integer not null,
    GroupID integer not null default 0,
    OrderDate text not null,
    Created text not null,
    Status integer not null default 0,
    OrderType integer not null default 0,
    SalesmanID integer not null default 0,
    OperatorID integer not null,
    WarehouseID integer not null,
    SettleAccountID integer not null,
    ProductNames text not null,
    Count real not null,
    TotalPrice real not null,
    TotalPriceFinal real not null,
    Pay real not null,
    OpenAmount real not null,
    SettledBy integer not null default 0,
    Desc text not null default '',
    ExpressID text not null default '',
    ${columns},
    primary key (StoreID, OrderID)
  ) without rowid;
  create index if not exists ${table}Date on ${table} (StoreID, OrderDate, OperatorID, ${indexedColumns});
  create index if not exists ${table}Party on ${table} (StoreID, ${party}, OrderDate);`

const createLinesTableSql = (table: string, columns = '', index = `${table}Product on ${table} (StoreID, ProductID)`) => `
  create table if not exists ${table} (
    StoreID integer not null,
    OrderID integer not null,
    OrderProductID integer not null,
    GroupID integer not null default 0,
    ProductID integer not null,
    ProductName text not null,
    ProductPic text not null default '',
    BarCode text not null default '',
    UnitID integer not null default 0,
    Spec text not null default '',
    Amount real not null,
    Price real not null,
    TotalPrice real not null,
    TotalPriceFinal real not null,
    Desc text not null default '',
    ${columns}
    primary key (StoreID, OrderID, OrderProductID)
  ) without rowid;
  create index if not exists ${index};`

/**
 * `CustomerPurchaseID` is the purchase that the customer's own store, `PurchaseStoreID`, has made of this delivery. Returns
 * that were deducted from that purchase have it too.
 */
const customerColumns = `
    CustomerID integer not null,
    CustomerName text not null,
    CustomerAddress text not null default '',
    Cost real not null,
    Profit real not null,
    Point real not null default 0,
    PointPay real not null default 0,
    PointTransPrice real not null default 0,
    CardPay real not null default 0,
    IsSend integer not null default 0,
    LabelID text not null default '',
    SalesOrderImg text not null default '',
    SalesOtherIncome real not null default 0,
    SalesOtherExpend real not null default 0,
    ExpendTakenOff real not null default 0,
    ReserveOrderID integer not null default 0,
    SalesOrderID integer not null default 0,
    EarnestPay real not null default 0,
    CustomerPurchaseID integer not null default 0,
    PurchaseStoreID integer not null default 0`

const supplierColumns = `
    SupplierID integer not null,
    SupplierName text not null,
    PurchaseOrderImg text not null default '',
    PurchaseExpressFeeID integer not null default 0,
    IsArrival integer not null default 1,
    IsReserveOrder integer not null default 0`

/**
 * SQL for the lines of sales and sales returns. `Cost` is what the products cost the store on `CostDate`, when they were
 * sold. The index includes everything that reports add up, so that totals over years needn't read the table.
 */
const createSoldLinesTableSql = (table: string) => createLinesTableSql(
  table,
  `Cost real not null, Profit real not null, CostDate text not null default '',`,
  `${table}Cost on ${table} (StoreID, ProductID, CostDate, OrderID, Amount, TotalPriceFinal, Cost)`,
)

export const tradeTables = [
  createOrdersTableSql('salesorder', 'CustomerID', customerColumns, 'TotalPriceFinal, SalesOtherIncome'), createSoldLinesTableSql('saleorderproduct'),
  createOrdersTableSql('salesreturnorder', 'CustomerID', customerColumns), createSoldLinesTableSql('salesreturnorderproduct'),
  createOrdersTableSql('purchaseorder', 'SupplierID', `${supplierColumns},
    SalesOtherIncome real not null default 0`, 'TotalPriceFinal, SalesOtherIncome'), createLinesTableSql('purchaseorderproduct'),
  createOrdersTableSql('purchasereturnorder', 'SupplierID', `${supplierColumns},
    PurchaseOrderID integer not null default 0`), createLinesTableSql('purchasereturnorderproduct'),
  // Most documents have 0 here, so these indexes leave them out. A query must say `> 0` too: otherwise SQLite reads all documents.
  `
  create index if not exists saleorderproductRemark on saleorderproduct (StoreID, Desc) where Desc <> '';
  create index if not exists salesorderSettled on salesorder (StoreID, SettledBy) where SettledBy > 0;
  create index if not exists salesreturnorderSale on salesreturnorder (StoreID, SalesOrderID) where SalesOrderID > 0;
  create index if not exists purchasereturnorderPurchase on purchasereturnorder (StoreID, PurchaseOrderID) where PurchaseOrderID > 0;
  create index if not exists salesorderReserved on salesorder (StoreID, ReserveOrderID) where ReserveOrderID > 0;
  create index if not exists salesorderTaken on salesorder (PurchaseStoreID, CustomerPurchaseID) where CustomerPurchaseID > 0;
  create index if not exists salesreturnorderTaken on salesreturnorder (PurchaseStoreID, CustomerPurchaseID) where CustomerPurchaseID > 0;
  create index if not exists purchaseorderSettled on purchaseorder (StoreID, SettledBy) where SettledBy > 0;`,
].join('')
