import type { Customer } from '#model/customer.ts'
import { done, get } from '#server/http.ts'

const balanceOf = (account: 'customer' | 'card' | 'points') => `coalesce((
  select Units from balance where balance.StoreID = customer.StoreID and Account = '${account}' and ItemID = CustomerID and PlaceID = 0
), 0) / 10000.0`

const select = `
  select customer.*, ${balanceOf('customer')} as Receivables, ${balanceOf('card')} as CardBalance, ${balanceOf('points')} as MemberPoints
  from customer where StoreID = ?`

export const customerRoutes = [
  get('/customers', ({ db, StoreID }) => done(db.all<Customer>(`${select} order by CustomerID desc`, StoreID))),
]
