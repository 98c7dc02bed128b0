import { randomBytes } from 'node:crypto'
import { z } from 'zod'
import { isWalkIn } from '#model/customer.ts'
import type { LockedSlip, SaleSlip, SlipLine } from '#model/sales.ts'
import { resetAttempts, networkOf, runExclusive, exceedsLimitElseCountAttempt } from '#server/accounts/rateLimits.ts'
import { ensureDigest, hashPassword, matchesHash } from '#server/accounts/passwords.ts'
import { minutesPerDay } from '#server/data/steadyTime.ts'
import { hasSettlementUsedCredit } from '#server/finance/settlements.ts'
import { checkStoreIsEnabled } from '#server/requests/access.ts'
import { done, refuse } from '#server/requests/replies.ts'
import { flag, int, stamp, text } from '#server/requests/fields.ts'
import { post, type Call } from '#server/requests/http.ts'
import type { SaleRow } from '#server/sales/fields.ts'
import { requireOrder, sale, salesReturn, type DocumentKind } from '#server/trade/orders.ts'

export const shareTables = `
  create table if not exists ordertransmit (
    StoreID integer not null,
    OrderID integer not null,
    IsReturn integer not null,
    ViewPassword text not null,
    Created text not null,
    LinkKey text not null default '',
    primary key (StoreID, OrderID, IsReturn)
  ) without rowid;
  create index if not exists ordertransmitKey on ordertransmit (LinkKey);`

interface Share {
  StoreID: number
  OrderID: number
  IsReturn: 0 | 1
  ViewPassword: string
  LinkKey: string
}

/** Random, so that nobody can guess the link of another sale. */
const createLinkKey = () => randomBytes(16).toString('base64url')

/** A key has 22 characters. Chat apps may take a full stop or other text after a link for a part of it, so the rest is ignored. */
const extractLinkKey = (link: string) => link.slice(0, 22)

/** Customers see only what the printed receipt shows. */
const findSaleSlip = ({ db }: Call, { StoreID, OrderID, IsReturn }: Share): SaleSlip | undefined => {
  const { orders, lines } = IsReturn ? salesReturn : sale
  const order = db.get<Omit<SaleSlip, 'SaleOrderProducts'>>(`
    select ? as IsReturn, ShopName, OrderID, coalesce(UserName, '') as Operator, CustomerName, OrderDate,
      TotalPrice, TotalPriceFinal, SalesOtherIncome, ExpendTakenOff, CardPay, PointTransPrice, EarnestPay, Pay,
      SettledBy as Receipt, iif(SettledBy, OpenAmount, 0) as ReceiptPay
    from ${orders} as sold join store using (StoreID) left join user on UserID = OperatorID
    where sold.StoreID = ? and OrderID = ?`, IsReturn, StoreID, OrderID)
  const ReceiptPay = order && !hasSettlementUsedCredit({ db, StoreID }, order.Receipt) ? order.ReceiptPay : 0
  return order && { ...order, ReceiptPay, SaleOrderProducts: db.all<SlipLine>(`
    select line.ProductName, line.ProductPic, line.Spec, line.Amount, Price, TotalPrice, coalesce(UnitName, '') as UnitName
    from ${lines} as line left join product using (StoreID, ProductID)
      left join unit on unit.StoreID = line.StoreID and unit.UnitID = coalesce(product.UnitID, line.UnitID)
    where line.StoreID = ? and OrderID = ? order by OrderProductID`, StoreID, OrderID) }
}

const rateLimitSubject = (LinkKey: string) => `share ${LinkKey}`

/** Refuses after 5 wrong passwords from one network within 10 minutes, or 30 a day from all networks together. */
const checkPassword = (call: Call, { LinkKey, ViewPassword }: Share, typed: string) => {
  const subject = rateLimitSubject(LinkKey)
  return runExclusive(subject, async () => {
    if (exceedsLimitElseCountAttempt(call, [`${subject} ${networkOf(call)}`, 5, 10], [subject, 30, minutesPerDay])) refuse('密码输错次数太多，请稍后再试')
    if (!await matchesHash(subject, ensureDigest(typed), ViewPassword)) refuse('密码错误', 203)
    resetAttempts(call.db, subject)
  })
}

/**
 * Deletes the link to a document whose customer is changed, since the previous one still has the link. If the previous one
 * was a walk-in customer, the link stays.
 */
export const endShareIfCustomerChanged = (
  { db, StoreID }: Call,
  trade: DocumentKind,
  before: { CustomerID: number } | undefined,
  { OrderID, CustomerID }: { OrderID: number, CustomerID: number },
) => {
  if (!before || isWalkIn(before.CustomerID) || before.CustomerID === CustomerID) return
  db.run('delete from ordertransmit where StoreID = ? and OrderID = ? and IsReturn = ?', StoreID, OrderID, trade === salesReturn)
}

export const shareRoutes = [
  /** Returns the key of the link. 203 means that the document was shared before. An empty password keeps the previous one. */
  post('/ordertransmitpost', z.object({
    OrderID: int, CustomerID: int, IsReturn: flag, ViewPassword: text,
  }), async (call, { OrderID, CustomerID, IsReturn, ViewPassword: typed }) => {
    const { db, StoreID } = call
    const ViewPassword = typed && await hashPassword(ensureDigest(typed), call)
    const key = { StoreID, OrderID, IsReturn }
    return db.transaction(() => {
      const order = requireOrder<SaleRow>(call, IsReturn ? salesReturn : sale, OrderID)
      // A colleague may have changed the customer since the caller's page was loaded. Older releases of the app don't send `CustomerID`.
      if (CustomerID && CustomerID !== order.CustomerID) refuse('该单据的客户刚被更换，请核对后再分享')
      const before = db.get<Share>(
        'select * from ordertransmit where StoreID = ? and OrderID = ? and IsReturn = ?',
        StoreID, OrderID, IsReturn,
      )
      const LinkKey = before?.LinkKey || createLinkKey()
      if (before) db.update('ordertransmit', { ViewPassword: ViewPassword || before.ViewPassword, LinkKey }, key)
      else db.insert('ordertransmit', { ...key, ViewPassword, LinkKey, Created: stamp(call.now) })
      // Wrong attempts for the old password don't count for a new one.
      if (typed) resetAttempts(db, rateLimitSubject(LinkKey))
      return { ret: before ? 203 : 201, Data: LinkKey }
    })
  }, { everyone: true, isAsync: true }),

  /** For customers who follow a link: they have no user account. */
  post('/ordertransmit/view', z.object({ LinkKey: text, ViewPassword: text }), async (call, { LinkKey, ViewPassword }) => {
    const share = LinkKey ? call.db.get<Share>('select * from ordertransmit where LinkKey = ?', extractLinkKey(LinkKey)) : undefined
    const slip = share && findSaleSlip(call, share)
    if (!slip) return refuse('该链接已失效，请联系商家', 404)
    checkStoreIsEnabled(call.db, share.StoreID)
    if (!share.ViewPassword) return done<SaleSlip>(slip)
    if (!ViewPassword) return { ret: 203, Data: { ShopName: slip.ShopName } satisfies LockedSlip }
    await checkPassword(call, share, ViewPassword)
    return done<SaleSlip>(slip)
  }, { open: true, isAsync: true }),
]
