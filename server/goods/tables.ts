/** The stock of a product is in the ledger's balances, not here. Only the ledger writes `UnitCost`. */
export const goodsTables = `
  create table if not exists product (
    ProductID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    ProductName text not null,
    Initials text not null default '',
    Code text not null default '',
    ProductNumber text not null default '',
    BarCode text not null default '',
    Spec text not null default '',
    ProductTypeID integer not null default 0,
    UnitID integer not null default 0,
    BrandID integer not null default 0,
    SupplierID integer not null default 0,
    WarehouseID integer not null default 0,
    InitialStock real not null default 0,
    InitialCost real not null default 0,
    UnitCost real not null default 0,
    PurchaseCost real not null default 0,
    WholesalePrice real not null default 0,
    RetailPrice real not null default 0,
    AgentPrice real not null default 0,
    MinStock real not null default 0,
    MaxStock real not null default 0,
    IsZeroStock integer not null default 0,
    Status integer not null default 1,
    IsMaterial integer not null default 1,
    Created text not null,
    ProductPic text not null default '',
    Description text not null default '',
    ImageList text not null default '',
    Introduce text not null default '',
    CopiedFrom integer not null default 0
  );
  create index if not exists productCopied on product (StoreID, CopiedFrom) where CopiedFrom > 0;
  create index if not exists productOwn on product (StoreID);
  create index if not exists productStore on product (StoreID, ProductTypeID);
  create index if not exists productBarCode on product (StoreID, BarCode);
  create index if not exists productNumber on product (StoreID, ProductNumber);

  create table if not exists producttype (
    ProductTypeID integer primary key autoincrement,
    StoreID integer not null,
    CompanyID integer not null default 0,
    ProductTypeName text not null,
    ParentID integer not null default 0,
    Path text not null default '',
    Initials text not null default ''
  );
  create index if not exists producttypeStore on producttype (StoreID, ParentID);

  create table if not exists unit (
    UnitID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    UnitName text not null,
    Code text not null default '',
    unique (StoreID, UnitName)
  );

  create table if not exists brand (
    BrandID integer primary key autoincrement,
    StoreID integer not null,
    BrandName text not null,
    BrandUrl text not null default '',
    unique (StoreID, BrandName)
  );

  create table if not exists productcomponent (
    ProductComponentID integer primary key autoincrement,
    StoreID integer not null,
    ParentProductID integer not null,
    ChildProductID integer not null,
    Amount real not null,
    Desc text not null default ''
  );
  create index if not exists productcomponentParent on productcomponent (ParentProductID);
  create index if not exists productcomponentChild on productcomponent (ChildProductID);`
