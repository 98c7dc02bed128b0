/**
 * Offers have random ids: people who got the link can read them, others can't guess it. Single promotions, offers and
 * received offers never have the same id. An order is stored twice, once under the `StoreID` of each side, so that one side
 * can delete it or close its store without a loss for the other.
 */
export const promotionTables = `
  create table if not exists generalize (
    ID integer primary key,
    StoreID integer not null,
    GroupID integer not null default 0,
    ProductID integer not null,
    ProductName text not null,
    SalePrice real not null,
    OfferPrice real not null,
    OfferCount real not null,
    PriceType integer not null,
    Spec text not null,
    unitName text not null,
    Title text not null default '',
    Introduce text not null,
    Image text not null,
    IsCopy integer not null,
    Status integer not null default 1,
    Creater integer not null,
    Created integer not null,
    Updated integer not null
  );
  create index if not exists generalizeProduct on generalize (StoreID, ProductID);

  create table if not exists generalizeoffer (
    ID integer primary key,
    StoreID integer not null,
    GroupID integer not null default 0,
    CodeID integer not null,
    OfferName text not null,
    IsCopy integer not null,
    Status integer not null default 1,
    Version integer not null default 1,
    Creater integer not null,
    Created integer not null,
    Updated integer not null
  );
  create index if not exists generalizeofferStore on generalizeoffer (StoreID, Created);

  create table if not exists offerproduct (
    ID integer primary key autoincrement,
    StoreID integer not null,
    GeneralizeOfferID integer not null,
    ProductID integer not null,
    ProductName text not null,
    OfferPrice real not null,
    Count real not null,
    PriceType integer not null,
    Spec text not null,
    unitName text not null,
    Image text not null,
    Updated integer not null
  );
  create index if not exists offerproductOffer on offerproduct (GeneralizeOfferID);
  create index if not exists offerproductProduct on offerproduct (StoreID, ProductID);

  create table if not exists generalizereceive (
    ID integer primary key,
    StoreID integer not null,
    GeneralizeOfferID integer not null,
    Created integer not null,
    unique (StoreID, GeneralizeOfferID)
  );

  create table if not exists generalizeofferorder (
    ID integer primary key autoincrement,
    StoreID integer not null,
    OrderID integer not null,
    StoreName text not null,
    SalesStoreID integer not null,
    SalesStoreName text not null,
    GeneralizeOfferID integer not null,
    Price real not null,
    Status integer not null default 0,
    Creater integer not null,
    Created integer not null,
    Updated integer not null
  );
  create index if not exists generalizeofferorderStore on generalizeofferorder (StoreID, Created);

  create table if not exists offerorderproduct (
    ID integer primary key autoincrement,
    StoreID integer not null,
    GeneralizeOfferOrderID integer not null,
    OrderID integer not null,
    ProductID integer not null,
    ProductName text not null,
    Price real not null,
    Count real not null,
    Spec text not null,
    unitName text not null,
    Image text not null,
    Updated integer not null
  );
  create index if not exists offerorderproductOrder on offerorderproduct (StoreID, GeneralizeOfferOrderID);
  create index if not exists offerorderproductProduct on offerorderproduct (StoreID, ProductID);`
