import { z } from 'zod'
import type { PurchaseExpressFee } from '#model/purchase.ts'
import { Right } from '#model/rights.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { accountMovement } from '#server/ledger/movements.ts'
import { requireSettleAccountID, resolveOperatorID } from '#server/ledger/documentReferences.ts'
import { forbid, may } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { documentDate, int, dateTime, money, stamp, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { purchase } from '#server/trade/orders.ts'

/**
 * The app saves a freight fee before the purchase. Until a saved purchase names the fee, its `OrderID` is 0, nothing is
 * paid, and its supplier and account can still be deleted.
 */
export const freightTables = `
  create table if not exists purchaseexpressfee (
    PurchaseExpressFeeID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    OrderID integer not null default 0,
    OperatorID integer not null,
    SupplierID integer not null,
    SupplierName text not null,
    SettleAccountID integer not null,
    Pay real not null,
    OrderDate text not null,
    Created text not null
  );
  create index if not exists purchaseexpressfeeOrder on purchaseexpressfee (StoreID, OrderID);`

const fee = z.object({
  PurchaseExpressFeeID: int, OperatorID: int, SupplierID: int, SupplierName: text, SettleAccountID: int, Pay: money, OrderDate: dateTime,
})

const findFreight = ({ db, StoreID }: Call, column: 'OrderID' | 'PurchaseExpressFeeID', ID: number) =>
  db.get<PurchaseExpressFee>(`select * from purchaseexpressfee where StoreID = ? and ${column} = ?`, StoreID, ID)

const bookFreight = (call: Call, { OrderID, OrderDate, OperatorID, SupplierID, SupplierName, SettleAccountID, Pay }: PurchaseExpressFee) =>
  book(call, {
    Kind: 'CGYF', OrderID, OrderDate, OperatorID,
    Counterparty: 2, CounterpartyID: SupplierID, CounterpartyName: SupplierName,
  }, [accountMovement(SettleAccountID, -Pay)])

export const removeFreightOfPurchase = (call: Call, OrderID: number) => {
  call.db.run('delete from purchaseexpressfee where StoreID = ? and OrderID = ?', call.StoreID, OrderID)
  unbook(call, 'CGYF', OrderID)
}

/**
 * Links a freight fee to a saved purchase and books it, in place of the fee that the purchase had. Returns the id of the
 * linked fee, 0 if there is none.
 */
export const linkAndBookFreight = (call: Call, OrderID: number, PurchaseExpressFeeID: number) => {
  const { db, StoreID } = call
  const chosenFee = PurchaseExpressFeeID ? findFreight(call, 'PurchaseExpressFeeID', PurchaseExpressFeeID) : undefined
  if (chosenFee?.OrderID === OrderID) return chosenFee.PurchaseExpressFeeID
  removeFreightOfPurchase(call, OrderID)
  if (!chosenFee || chosenFee.OrderID) return 0
  db.update('purchaseexpressfee', { OrderID }, { StoreID, PurchaseExpressFeeID })
  bookFreight(call, { ...chosenFee, OrderID })
  return PurchaseExpressFeeID
}

export const freightRoutes = [
  post('/purchaseexpressfeepost', fee, (call, { PurchaseExpressFeeID: sentID, ...sent }) => {
    if (sent.Pay < 0) refuse('金额不能小于零')
    const PurchaseExpressFeeID = sentID || earlierRecordID(call, 'purchaseexpressfee')
    const known = findFreight(call, 'PurchaseExpressFeeID', PurchaseExpressFeeID)
    const row = {
      ...sent,
      SettleAccountID: requireSettleAccountID(call, sent.SettleAccountID, sent.Pay),
      OperatorID: resolveOperatorID(call, sent.OperatorID, known?.OperatorID),
      OrderDate: documentDate(sent.OrderDate, call.now),
    }
    if (!known) return created(upsertRecord(call, 'purchaseexpressfee', { PurchaseExpressFeeID: 0 }, { ...row, Created: stamp(call.now) }))
    if (known.OrderID && !may(call, Right.editPurchases)) forbid()
    upsertRecord(call, 'purchaseexpressfee', { PurchaseExpressFeeID }, row)
    if (known.OrderID) bookFreight(call, { ...known, ...row })
    return created(PurchaseExpressFeeID)
  }, { right: [Right.purchase, Right.editPurchases] }),

  get('/purchaseexpressfeeget/:store/:order', call => {
    const linked = findFreight(call, 'OrderID', Number(call.params.order))
    return done(linked ? [linked] : [])
  }, { right: purchase.read }),
]
