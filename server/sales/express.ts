/*
 * Stores the express note of a sale and books its fee in the ledger. Creating and editing go
 * through the same save, which merges the sent fields with the stored note, checks them, writes
 * the note, copies the tracking number to the sale and books the fee last. Note and booking are
 * both tied to the sale's `OrderID`, so removal needs just that number.
 */
import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { ExpressOrder } from '#model/sales.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { accountMovement } from '#server/ledger/movements.ts'
import { requireSettleAccountID } from '#server/ledger/documentReferences.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { mergeEdit, oldValues } from '#server/requests/edits.ts'
import { int, money, stamp, text } from '#server/requests/fields.ts'
import { get, post, put, type Call } from '#server/requests/http.ts'
import type { SaleRow } from '#server/sales/fields.ts'
import { requireOrder, sale } from '#server/trade/orders.ts'

/**
 * `unique (StoreID, OrderID)` limits a sale to one note. The index on `ExpressID` isn't unique:
 * several sales can share a tracking number, and the lookup by that number then takes the latest
 * note.
 */
export const expressTables = `
  create table if not exists expressorder (
    ExpressOrderID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    OrderID integer not null,
    ExpressID text not null,
    CustomerMobile text not null default '',
    CustomerName text not null default '',
    StoreMobile text not null default '',
    SMS text not null default '',
    Status integer not null default 0,
    OperatorID integer not null,
    ExpressCompanyID integer not null default 0,
    ExpressCompanyName text not null default '',
    Pay real not null,
    SettleAccountID integer not null,
    Created text not null,
    unique (StoreID, OrderID)
  );
  create index if not exists expressorderExpress on expressorder (StoreID, ExpressID);`

const sentExpressOrder = z.object({
  ExpressOrderID: int, OrderID: int, ExpressID: text, CustomerMobile: text, CustomerName: text, StoreMobile: text, SMS: text,
  ExpressCompanyID: int, ExpressCompanyName: text, Pay: money, SettleAccountID: int, Before: oldValues,
})

const findExpressOrder = ({ db, StoreID }: Call, SalesOrderID: number) =>
  db.get<ExpressOrder & { Created: string }>('select * from expressorder where StoreID = ? and OrderID = ?', StoreID, SalesOrderID)

/** Saves the one express note that a sale has, and books its fee, which the store pays. */
const saveExpressOrder = (call: Call, { ExpressOrderID: _, Before, ...typed }: z.infer<typeof sentExpressOrder>) => {
  const { db, StoreID } = call
  // The sent `ExpressOrderID` was dropped above, so the sale's number decides which note is saved.
  const { OrderID } = typed
  const stored = findExpressOrder(call, OrderID)
  const sent = mergeEdit(typed, stored ?? {}, Before)
  const { Pay } = sent
  // The merged fee is checked because that is the value stored and booked. A fee of 0 passes.
  if (Pay < 0) refuse('金额不能小于零')
  const { CustomerID, CustomerName } = requireOrder<SaleRow>(call, sale, OrderID)
  const ExpressID = sent.ExpressID.trim()
  const SettleAccountID = requireSettleAccountID(call, sent.SettleAccountID, Pay)
  const row = { ...sent, ExpressID, SettleAccountID, OperatorID: call.UserID }
  // An edited note keeps its first date, so its fee is booked on that day again.
  const Created = stored?.Created ?? stamp(call.now)
  // No updated row means that the sale has no note yet, and one is inserted.
  if (!db.update('expressorder', row, { StoreID, OrderID })) db.insert('expressorder', { ...row, StoreID, Created })
  db.update('salesorder', { ExpressID }, { StoreID, OrderID })
  // A fee of 8 is booked as -8 on the account. 'KDD' and the sale's number must match what
  // `removeExpressOrder` passes to `unbook`, or the fee would stay booked.
  book(call, {
    Kind: 'KDD', OrderID, OrderDate: Created, OperatorID: call.UserID,
    Counterparty: 1, CounterpartyID: CustomerID, CounterpartyName: CustomerName,
  }, [accountMovement(SettleAccountID, -Pay)])
}

/**
 * The sale itself isn't touched here and keeps its copy of the tracking number.
 */
export const removeExpressOrder = (call: Call, SalesOrderID: number) => {
  call.db.run('delete from expressorder where StoreID = ? and OrderID = ?', call.StoreID, SalesOrderID)
  unbook(call, 'KDD', SalesOrderID)
}

const replyOrRefuseMissing = (row: ExpressOrder | undefined) => done(row ?? refuse('单据不存在或已被删除', 404))

export const expressRoutes = [
  post('/expressorder', sentExpressOrder, (call, sent) => {
    saveExpressOrder(call, sent)
    // Read back because saving returns nothing. If the sale already had a note, this is its
    // existing number.
    return created(findExpressOrder(call, sent.OrderID)?.ExpressOrderID)
  }, { right: Right.billSales }),

  put('/expressorder', sentExpressOrder, (call, sent) => {
    saveExpressOrder(call, sent)
    return saved()
  }, { right: Right.billSales }),

  get('/expressorder/:order', call => replyOrRefuseMissing(findExpressOrder(call, Number(call.params.order))), { right: sale.read }),

  get('/expressordergetbyexpressid/:express', ({ db, StoreID, params }) => replyOrRefuseMissing(db.get<ExpressOrder>(
    'select * from expressorder where StoreID = ? and ExpressID = ? order by ExpressOrderID desc',
    StoreID, params.express?.trim(),
  )), { right: sale.read }),
]
