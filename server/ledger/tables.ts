/**
 * The average cost of each product, with a row for each moment at which it changed. `AssembleID` is the assembly that
 * changed it, otherwise 0: assemblies come last at the same date and time.
 */
export const costTableSql = `
  create table if not exists goodscost (
    StoreID integer not null,
    ItemID integer not null,
    OrderDate text not null,
    AssembleID integer not null,
    UnitCost real not null,
    primary key (StoreID, ItemID, OrderDate, AssembleID)
  ) without rowid;`

/** Products whose sales since a moment still have the cost from before a correction. */
const pendingCostTable = `
  create table if not exists costdue (
    StoreID integer not null,
    ProductID integer not null,
    Since text not null,
    primary key (StoreID, ProductID)
  ) without rowid;`

/**
 * Each balance is the sum of its movements; `posting` has the documents that made them. Quantities and amounts are whole
 * numbers of ten-thousandths, so that sums are exact.
 */
export const ledgerTables = `
  create table if not exists posting (
    StoreID integer not null,
    Kind text not null,
    OrderID integer not null,
    OrderDate text not null,
    OperatorID integer not null default 0,
    Counterparty integer not null default 0,
    CounterpartyID integer not null default 0,
    CounterpartyName text not null default '',
    TypeID integer not null default 0,
    RequestID text,
    Version integer not null default 1,
    primary key (StoreID, Kind, OrderID)
  ) without rowid;
  create unique index if not exists postingRequest on posting (StoreID, Kind, RequestID) where RequestID is not null;

  create table if not exists movement (
    StoreID integer not null,
    Kind text not null,
    OrderID integer not null,
    Line integer not null,
    OrderDate text not null,
    Account text not null,
    ItemID integer not null,
    PlaceID integer not null,
    Units integer not null,
    Price real,
    primary key (StoreID, Kind, OrderID, Line)
  ) without rowid;
  create index if not exists movementItem on movement (StoreID, Account, ItemID, OrderDate);
  create index if not exists movementPriced on movement (StoreID, Account, ItemID, OrderDate) where Price is not null;
  create index if not exists movementMoney on movement (StoreID, OrderDate, Units, ItemID) where Account = 'account';

  ${costTableSql}
  ${pendingCostTable}

  create table if not exists balance (
    StoreID integer not null,
    Account text not null,
    ItemID integer not null,
    PlaceID integer not null,
    Units integer not null,
    primary key (StoreID, Account, ItemID, PlaceID)
  ) without rowid;

  create table if not exists lastnumber (
    StoreID integer not null,
    Kind text not null,
    OrderID integer not null,
    primary key (StoreID, Kind)
  ) without rowid;`
