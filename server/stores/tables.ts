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
    Created text not null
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

  create table if not exists storerole (
    RoleID integer primary key,
    RoleName text not null,
    Auths text not null
  );`
