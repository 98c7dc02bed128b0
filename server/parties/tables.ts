/** Debts, card balances and points are in the ledger's balances. Ids begin at 3, since 1 and 2 are walk-in customers and suppliers. */
export const partyTables = `
  create table if not exists customer (
    CustomerID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    CustomerNumber text not null default '',
    Name text not null,
    Initials text not null default '',
    Code text not null default '',
    Linkman text not null default '',
    Mobile text not null default '',
    Tel text not null default '',
    Address text not null default '',
    LabelID text not null default '',
    Description text not null default '',
    Created text not null,
    InitalReceivables real not null default 0,
    CustomerType integer not null default 0,
    MemberLevel integer not null default 0,
    MemberNumber text not null default '',
    OperatorID integer not null default 0,
    OpenQuorvel integer not null default 0,
    CustomerStoreID integer not null default 0,
    CustomerStoreNo integer not null default 0
  );
  create index if not exists customerStore on customer (StoreID, CustomerID);
  create index if not exists customerNumber on customer (StoreID, CustomerNumber);
  create index if not exists customerLinked on customer (CustomerStoreID, StoreID) where CustomerStoreID > 0;
  insert into sqlite_sequence (name, seq) select 'customer', 2 where not exists (select 1 from sqlite_sequence where name = 'customer');

  create table if not exists supplier (
    SupplierID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    SupplierName text not null,
    Initials text not null default '',
    Code text not null default '',
    Linkman text not null default '',
    Tel text not null default '',
    Mobile text not null default '',
    Address text not null default '',
    Description text not null default '',
    Created text not null,
    InitalPayables real not null default 0,
    KnownUserID integer not null default 0
  );
  create index if not exists supplierStore on supplier (StoreID, SupplierID);
  insert into sqlite_sequence (name, seq) select 'supplier', 2 where not exists (select 1 from sqlite_sequence where name = 'supplier');

  create table if not exists customerlabel (
    ID integer primary key autoincrement,
    StoreID integer not null,
    LabelName text not null,
    unique (StoreID, LabelName)
  );

  create table if not exists followuplog (
    ID integer primary key autoincrement,
    StoreID integer not null,
    CustomerID integer not null,
    CustomerName text not null default '',
    FollowUpID integer not null,
    FollowUpName text not null default '',
    FollowUpContent text not null,
    FollowUpDate text not null
  );
  create index if not exists followuplogCustomer on followuplog (StoreID, CustomerID, ID);

  create table if not exists membersetting (
    MemberSettingID integer primary key autoincrement,
    StoreID integer not null unique,
    DiscountLevel1 real not null default 10,
    DiscountLevel2 real not null default 10,
    DiscountLevel3 real not null default 10,
    ISDiscount integer not null default 0,
    ISPoint integer not null default 0,
    Point real not null default 0,
    PointPay real not null default 0,
    PointMax real not null default 0
  );

  create table if not exists customeroffer (
    OfferID integer primary key autoincrement,
    StoreID integer not null,
    ProductID integer not null,
    TargetID integer not null,
    WholesalePrice real not null,
    Desc text not null default '',
    OperatorID integer not null default 0,
    Created text not null,
    Source text not null default '',
    EndedBy text not null default ''
  );
  create index if not exists customerofferTarget on customeroffer (StoreID, TargetID, ProductID, OfferID);
  create index if not exists customerofferProduct on customeroffer (StoreID, ProductID, TargetID, OfferID);`
