import { z } from 'zod'
import { hashPassword } from '#server/accounts/passwords.ts'
import { flag, int, stamp, text } from '#server/fields.ts'
import { created, post } from '#server/http.ts'
import { knownOrder, sale, salesReturn } from '#server/trade/orders.ts'

export const shareTables = `
  create table if not exists ordertransmit (
    StoreID integer not null,
    OrderID integer not null,
    IsReturn integer not null,
    ViewPassword text not null,
    Created text not null,
    primary key (StoreID, OrderID, IsReturn)
  ) without rowid;`

export const shareRoutes = [
  /** 203 says that the document was shared before; a new password counts all the same. */
  post('/ordertransmitpost', z.object({ OrderID: int, IsReturn: flag, ViewPassword: text }), async (call, { OrderID, IsReturn, ViewPassword: typed }) => {
    const { db, StoreID } = call
    knownOrder(call, IsReturn ? salesReturn : sale, OrderID)
    const ViewPassword = typed && await hashPassword(typed)
    const key = { StoreID, OrderID, IsReturn }
    if (db.update('ordertransmit', { ViewPassword }, key)) return { ret: 203 }
    db.insert('ordertransmit', { ...key, ViewPassword, Created: stamp(call.now) })
    return created()
  }, { everyone: true, waits: true }),
]
