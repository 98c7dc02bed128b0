/**
 * `Book` is the id of the store's data set. It changes when the data are erased or a backup is restored, and requests based
 * on the earlier data are then refused. `BookSince` is the time at which the data were last erased.
 */
export const storeTables = `
  create table if not exists store (
    StoreID integer primary key autoincrement,
    StoreNo integer not null unique,
    GroupID integer not null default 0,
    ShopName text not null,
    IndustryID integer not null default 0,
    BusinessMode integer not null default 0,
    Address text not null default '',
    Tel text not null default '',
    QQ text not null default '',
    LogoPath text not null default '',
    DeliveryMan text not null default '',
    DeliveryMobile text not null default '',
    DeliveryAddress text not null default '',
    Creator integer not null,
    Status integer not null default 1,
    AutoUpCustomerOffer integer not null default 0,
    StockInOut integer,
    Created text not null,
    Book text not null default '',
    BookSince text not null default ''
  );
  create index if not exists storeCreator on store (Creator);

  create table if not exists storeuser (
    StoreUserID integer primary key autoincrement,
    StoreID integer not null,
    UserID integer not null,
    RoleID integer not null,
    IsValid integer not null default 1,
    Created text not null,
    unique (StoreID, UserID)
  );
  create index if not exists storeuserUser on storeuser (UserID);

  create table if not exists storegroup (
    GroupID integer primary key autoincrement,
    GroupName text not null,
    LogoPath text not null default '',
    Creater integer not null,
    Desc text not null default ''
  );

  create table if not exists storenotice (
    NoticeID integer primary key autoincrement,
    StoreID integer not null,
    Title text not null,
    Context text not null,
    UserName text not null default '',
    OperatorID integer not null default 0,
    Created text not null
  );
  create index if not exists storenoticeStore on storenotice (StoreID);

  create table if not exists storenoticeread (
    StoreID integer not null,
    NoticeID integer not null,
    UserID integer not null,
    primary key (NoticeID, UserID)
  ) without rowid;`
