/**
 * Creates the tables for reservations and their lines. An OrderID is unique only within its store,
 * so queries need StoreID too. Without a rowid, rows are kept in the order of the primary key, and
 * the lines of one order lie together. No foreign key ties the tables, so code that removes an
 * order has to delete its lines itself. The index reserveorderTaken holds only orders with a
 * purchase, and SQLite can use it only if a query's condition implies that. A table that already
 * exists isn't altered by these statements.
 */
export const reserveTables = `
  create table if not exists reserveorder (
    StoreID integer not null,
    OrderID integer not null,
    GroupID integer not null default 0,
    CustomerID integer not null,
    CustomerName text not null,
    Status integer not null default 0,
    Count real not null,
    OrderDate text not null,
    DeliveryDate text not null,
    OperatorID integer not null,
    TotalPrice real not null,
    TotalPriceFinal real not null,
    EarnestMoney real not null,
    RemainEarnestMoney real not null,
    SettleAccountID integer not null,
    ProductNames text not null,
    Desc text not null default '',
    Created text not null,
    PurchaseOrderID integer not null default 0,
    PurchaseStoreID integer not null default 0,
    primary key (StoreID, OrderID)
  ) without rowid;
  create index if not exists reserveorderCustomer on reserveorder (CustomerID);
  create index if not exists reserveorderTaken on reserveorder (PurchaseStoreID, PurchaseOrderID) where PurchaseOrderID > 0;

  create table if not exists reserveorderproduct (
    StoreID integer not null,
    OrderID integer not null,
    OrderProductID integer not null,
    GroupID integer not null default 0,
    ProductID integer not null,
    ProductName text not null,
    ProductPic text not null default '',
    UnitID integer not null default 0,
    Spec text not null default '',
    Amount real not null,
    SendedAmount real not null default 0,
    SendedTotalPrice real not null default 0,
    Price real not null,
    PreferentialPrice real not null default 0,
    TotalPrice real not null,
    TotalPriceFinal real not null,
    Cost real not null default 0,
    Profit real not null default 0,
    TotalCost real not null default 0,
    Desc text not null default '',
    Created text not null,
    primary key (StoreID, OrderID, OrderProductID)
  ) without rowid;
  create index if not exists reserveorderproductProduct on reserveorderproduct (StoreID, ProductID);`
