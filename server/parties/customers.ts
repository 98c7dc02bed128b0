import { z } from 'zod'
import { atCounter, WalkInRetailCustomerID, WalkInWholesaleCustomerID, withLabels, type Customer } from '#model/customer.ts'
import { walkInNames } from '#model/firstNames.ts'
import { folded } from '#model/folding.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { searched } from '#model/searched.ts'
import { anyHolds } from '#server/data/search.ts'
import { colleague } from '#server/ledger/named.ts'
import { addOpening, reopen } from '#server/ledger/opening.ts'
import { noteLinks } from '#server/parties/links.ts'
import { balance, clearBalances, codesOf, hasBusiness } from '#server/parties/parties.ts'
import { forbid, may, operatorSeen } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/answers.ts'
import { changeOf, edited, oldValues } from '#server/requests/edits.ts'
import { checkName, keepRecord } from '#server/requests/entries.ts'
import { flag, ids, int, money, num, paging, stamp, text, type FieldsOf } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { allOf, pageOf } from '#server/requests/paged.ts'
import { notify, SmsKind } from '#server/sms/storeSms.ts'

const levelNames = ['', '铜牌会员', '银牌会员', '金牌会员']

const columns = `customer.*, ${balance('customer', 'customer')} as Receivables,
  ${balance('customer', 'card')} as CardBalance, ${balance('customer', 'points')} as MemberPoints`

/** The customers of the counter: the same in every store, and never stored. */
const walkIn = (CustomerID: number, StoreID: number): Customer => ({
  CustomerID, StoreID, GroupID: 0, CustomerNumber: '',
  Name: CustomerID === WalkInRetailCustomerID ? walkInNames.retail : walkInNames.wholesale,
  Code: '', Linkman: '', Mobile: '', Tel: '', Address: '', LabelID: '', Description: '', Created: '',
  Receivables: 0, InitalReceivables: 0, CustomerType: CustomerID === WalkInRetailCustomerID ? 0 : 1,
  MemberLevel: 0, MemberLevelName: '', MemberNumber: '', CardBalance: 0, MemberPoints: 0,
  OperatorID: 0, OpenQuorvel: 0, CustomerStoreID: 0, CustomerStoreNo: 0,
})

export const customerOf = (
  { db, StoreID }: Pick<Call, 'db' | 'StoreID'>,
  CustomerID: number,
  refuseGone: () => never = () => refuse('该客户不存在或已被删除'),
): Customer => {
  if (CustomerID === WalkInRetailCustomerID || CustomerID === WalkInWholesaleCustomerID) return walkIn(CustomerID, StoreID)
  const customer = db.get<Customer>(`select ${columns} from customer where StoreID = ? and CustomerID = ?`, StoreID, CustomerID)
    ?? refuseGone()
  return { ...customer, MemberLevelName: levelNames[customer.MemberLevel] }
}

const query = z.object({
  ...paging, CustomerName: text, type: int, CustomerType: z.preprocess(type => type ?? -1, int), OperatorID: int,
  LabelID: ids, Mobile: text, Orderby: text, UpDown: int, After: int,
})

/** `type` 1 asks for debtors, 2 for members. Who holds several labels must have them all. */
const matching = `StoreID = ?1
    and (?2 = '' or ${anyHolds(searched.customer, '?2')})
    and (?3 = '' or ${anyHolds(searched.phones, '?3')})
    and (?4 = -1 or CustomerType = ?4)
    and (?5 = 0 or OperatorID = ?5)
    and not exists (select 1 from json_each(?6) where instr(',' || LabelID || ',', ',' || value || ',') = 0)
    and (?7 <> 1 or ${balance('customer', 'customer')} > 0)
    and (?7 <> 2 or MemberLevel > 0)`

const notes = `select FollowUpContent from followuplog
  where followuplog.StoreID = customer.StoreID and followuplog.CustomerID = customer.CustomerID order by ID desc limit 1`

/** A single record is for whoever finds it in the list, and for whoever sold to this customer or took his reservation. */
export const seenCustomer = (call: Call, CustomerID: number) => {
  const { db, StoreID, UserID } = call
  const customer = customerOf(call, CustomerID)
  if (may(call, Right.seeAllCustomers) || customer.OperatorID === UserID || atCounter(CustomerID)) return customer
  const served = (orders: 'salesorder' | 'reserveorder') =>
    db.get(
      `select 1 from ${orders} where StoreID = ? and CustomerID = ? and OperatorID = ? limit 1`,
      StoreID, CustomerID, UserID,
    ) !== undefined
  return served('salesorder') || served('reserveorder') ? customer : forbid()
}

const page = (call: Call, asked: z.infer<typeof query>, condition = 'true') => {
  const values = [
    call.StoreID, folded(asked.CustomerName), folded(asked.Mobile), asked.CustomerType,
    operatorSeen(call, Right.seeAllCustomers, asked.OperatorID), JSON.stringify(asked.LabelID), asked.type,
  ]
  const order = asked.Orderby === 'Receivables' ? `Receivables ${asked.UpDown === 1 ? 'desc' : 'asc'},` : ''
  return pageOf<Customer>(call, {
    columns: `${columns}, coalesce((${notes}), '') as FollowUpContent`,
    from: 'customer',
    where: [[matching, ...values], [condition], asked.After !== 0 && ['CustomerID < ?', asked.After]],
    order: `${order} CustomerID desc`,
  }, asked)
}

const record = z.object({
  CustomerNumber: text, Name: text, Code: text, Linkman: text, Mobile: text, Tel: text, Address: text, LabelID: text, Description: text,
  InitalReceivables: money, CustomerType: int, MemberLevel: int, MemberNumber: text, OperatorID: int,
  OpenQuorvel: flag, CustomerStoreID: int, CustomerStoreNo: int,
} satisfies FieldsOf<Customer, 'CustomerID' | 'GroupID' | 'StoreID' | 'Created' | 'Receivables' | 'CardBalance' | 'MemberPoints'>)

/** The owner gives customers to anybody. Others look after them themselves or let them go, and leave those of a colleague with him. */
const salesperson = (call: Call, OperatorID: number, before = call.UserID) => {
  const { Role, UserID } = call
  if (Role === 1) return OperatorID && OperatorID !== before ? colleague(call, OperatorID) : OperatorID
  return before === UserID && !OperatorID ? 0 : before
}

const checked = (call: Call, CustomerID: number, fields: z.infer<typeof record>) => {
  const Name = fields.Name.trim() || refuse('请输入客户名称')
  const CustomerNumber = fields.CustomerNumber.trim()
  if (CustomerNumber) checkName(call, 'customer', 'CustomerNumber', CustomerNumber, CustomerID, () => refuse('客户编号已经存在！', 202))
  return { ...fields, Name, CustomerNumber, ...codesOf(Name, fields.Code) }
}

/** Tells a new member so. */
const welcome = (call: Call, { MemberLevel, Mobile, Name }: z.infer<typeof record>) => {
  if (MemberLevel) notify(call, SmsKind.memberJoined, Mobile, Name)
}

export const customerRoutes = [
  post('/customer/search/list', query, page, { right: Right.seeCustomers }),

  post('/customer/havecustomerfollowuplogget', query, (call, asked) =>
    page(call, asked, `exists (${notes})`), { right: Right.seeCustomers }),

  get('/customers', call => {
    const operator = operatorSeen(call, Right.seeAllCustomers)
    return done(allOf<Customer>(call, {
      columns,
      from: 'customer',
      where: [['StoreID = ?', call.StoreID], operator !== 0 && ['OperatorID = ?', operator]],
      order: 'CustomerID desc',
    }))
  }, { right: Right.seeCustomers }),

  get('/customer/:customer', call => done(seenCustomer(call, Number(call.params.customer))), { right: Right.seeCustomers }),

  post('/customer', record.extend({
    Receivables: money, CardBalance: num, MemberPoints: num,
  }), (call, { Receivables, CardBalance, MemberPoints, ...body }) => {
    if (Math.min(CardBalance, MemberPoints) < 0) refuse('金额不能小于零')
    const before = reopen(call, 'customer', Right.editCustomer)
    // Salespeople look after the customers whom they enter; who sees his own only would lose sight of one who is nobody's.
    const isOwn = !may(call) && (may(call, Right.ownSalesFigures) || !may(call, Right.seeAllCustomers))
    const customer = { ...body, OperatorID: salesperson(call, body.OperatorID) || (isOwn ? call.UserID : 0) }
    const CustomerID = keepRecord(call, 'customer', { CustomerID: before }, {
      ...checked(call, before, customer), InitalReceivables: Receivables, Created: stamp(call.now),
    })
    addOpening(call, 'customer', CustomerID, Receivables)
    addOpening(call, 'card', CustomerID, CardBalance)
    addOpening(call, 'points', CustomerID, MemberPoints)
    noteLinks(call, 'CustomerID', CustomerID)
    if (!before) welcome(call, body)
    return created(CustomerID)
  }, { right: Right.seeCustomers }),

  put('/customer', record.extend({ CustomerID: int, Before: oldValues }), (call, { CustomerID, Before, ...sent }) => {
    const stored = seenCustomer(call, CustomerID)
    const change = changeOf(sent.InitalReceivables, Before?.InitalReceivables)
    const asked = edited(sent, stored, Before)
    const LabelID = typeof Before?.LabelID === 'string' ? withLabels(stored.LabelID, Before.LabelID, sent.LabelID) : asked.LabelID
    const customer = {
      ...asked,
      LabelID,
      InitalReceivables: cents(stored.InitalReceivables + change),
      OperatorID: salesperson(call, asked.OperatorID, stored.OperatorID),
    }
    if (!call.db.update('customer', checked(call, CustomerID, customer), { CustomerID, StoreID: call.StoreID })) refuse('该客户不存在或已被删除')
    addOpening(call, 'customer', CustomerID, change)
    noteLinks(call, 'CustomerID', CustomerID)
    if (!stored.MemberLevel) welcome(call, customer)
    return saved()
  }, { right: Right.editCustomer }),

  del('/customer/:customer', call => {
    const { db, StoreID, params } = call
    const { CustomerID } = seenCustomer(call, Number(params.customer))
    if (hasBusiness(call, 'customer', CustomerID)) refuse('已发生业务数据，无法直接删除', 205)
    clearBalances(call, 'customer', CustomerID)
    db.run('delete from followuplog where StoreID = ? and CustomerID = ?', StoreID, CustomerID)
    db.run('delete from customeroffer where StoreID = ? and TargetID = ?', StoreID, CustomerID)
    return db.run('delete from customer where StoreID = ? and CustomerID = ?', StoreID, CustomerID) ? done() : refuse('该客户不存在或已被删除')
  }, { right: Right.deleteCustomer }),

  // Of all that the person finds in the list; the credit of one pays no debt of another.
  get('/store/customer/receivables/sum', call => done(call.db.get<{ Sum: number }>(`
    select total(max(Units, 0)) / 10000 as Sum from balance join customer on customer.StoreID = balance.StoreID and CustomerID = ItemID
    where balance.StoreID = ?1 and Account = 'customer' and (?2 = 0 or OperatorID = ?2)`,
  call.StoreID, operatorSeen(call, Right.seeAllCustomers))?.Sum ?? 0), { right: Right.seeCustomers }),
]
