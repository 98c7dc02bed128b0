import { z } from 'zod'
import { isWalkIn, WalkInRetailCustomerID, WalkInWholesaleCustomerID, mergeLabelIDs, type Customer } from '#model/customer.ts'
import { walkInNames } from '#model/defaultNames.ts'
import { foldForSearch } from '#model/textNormalization.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { searchColumns } from '#model/searchColumns.ts'
import { anyContainsSql } from '#server/data/search.ts'
import { requireOperatorID } from '#server/ledger/documentReferences.ts'
import { addToBalance, undoEarlierTryBalancesAndFindID } from '#server/ledger/typedBalances.ts'
import { saveStoreLinks } from '#server/parties/storeLinks.ts'
import { balanceSql, clearPartyBalances, buildSearchCodes, isPartyInUse } from '#server/parties/parties.ts'
import { forbid, may, operatorIDFilter } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { typedBalanceChange, mergeEdit, oldValues } from '#server/requests/edits.ts'
import { checkNameIsUnique, upsertRecord } from '#server/requests/submission.ts'
import { flag, ids, int, money, num, paging, stamp, text, type FieldsOf } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { selectAll, pageReply } from '#server/requests/listQuery.ts'
import { notifyBySms, SmsKind } from '#server/sms/storeSms.ts'

const levelNames = ['', '铜牌会员', '银牌会员', '金牌会员']

const columns = `customer.*, ${balanceSql('customer', 'customer')} as Receivables,
  ${balanceSql('customer', 'card')} as CardBalance, ${balanceSql('customer', 'points')} as MemberPoints`

/** Walk-in customers are the same in every store, and aren't in any table. */
const walkInCustomer = (CustomerID: number, StoreID: number): Customer => ({
  CustomerID, StoreID, GroupID: 0, CustomerNumber: '',
  Name: CustomerID === WalkInRetailCustomerID ? walkInNames.retail : walkInNames.wholesale,
  Code: '', Linkman: '', Mobile: '', Tel: '', Address: '', LabelID: '', Description: '', Created: '',
  Receivables: 0, InitalReceivables: 0, CustomerType: CustomerID === WalkInRetailCustomerID ? 0 : 1,
  MemberLevel: 0, MemberLevelName: '', MemberNumber: '', CardBalance: 0, MemberPoints: 0,
  OperatorID: 0, OpenQuorvel: 0, CustomerStoreID: 0, CustomerStoreNo: 0,
})

export const requireCustomer = (
  { db, StoreID }: Pick<Call, 'db' | 'StoreID'>,
  CustomerID: number,
  refuseGone: () => never = () => refuse('该客户不存在或已被删除'),
): Customer => {
  if (CustomerID === WalkInRetailCustomerID || CustomerID === WalkInWholesaleCustomerID) return walkInCustomer(CustomerID, StoreID)
  const customer = db.get<Customer>(`select ${columns} from customer where StoreID = ? and CustomerID = ?`, StoreID, CustomerID)
    ?? refuseGone()
  return { ...customer, MemberLevelName: levelNames[customer.MemberLevel] }
}

const query = z.object({
  ...paging, CustomerName: text, type: int, CustomerType: z.preprocess(type => type ?? -1, int), OperatorID: int,
  LabelID: ids, Mobile: text, Orderby: text, UpDown: int, After: int,
})

/** `type` (?7) 1 finds customers with debt, 2 members. Customers must have all labels in ?6. */
const matchesFilterSql = `StoreID = ?1
    and (?2 = '' or ${anyContainsSql(searchColumns.customer, '?2')})
    and (?3 = '' or ${anyContainsSql(searchColumns.phones, '?3')})
    and (?4 = -1 or CustomerType = ?4)
    and (?5 = 0 or OperatorID = ?5)
    and not exists (select 1 from json_each(?6) where instr(',' || LabelID || ',', ',' || value || ',') = 0)
    and (?7 <> 1 or ${balanceSql('customer', 'customer')} > 0)
    and (?7 <> 2 or MemberLevel > 0)`

const latestFollowUpSql = `select FollowUpContent from followuplog
  where followuplog.StoreID = customer.StoreID and followuplog.CustomerID = customer.CustomerID order by ID desc limit 1`

/** Callers without the right to see all customers may see those whom they look after, sold to or took a reservation from. */
export const requireVisibleCustomer = (call: Call, CustomerID: number) => {
  const { db, StoreID, UserID } = call
  const customer = requireCustomer(call, CustomerID)
  if (may(call, Right.seeAllCustomers) || customer.OperatorID === UserID || isWalkIn(CustomerID)) return customer
  const hasServed = (orders: 'salesorder' | 'reserveorder') =>
    db.get(
      `select 1 from ${orders} where StoreID = ? and CustomerID = ? and OperatorID = ? limit 1`,
      StoreID, CustomerID, UserID,
    ) !== undefined
  return hasServed('salesorder') || hasServed('reserveorder') ? customer : forbid()
}

const createCustomerPageReply = (call: Call, asked: z.infer<typeof query>, condition = 'true') => {
  const values = [
    call.StoreID, foldForSearch(asked.CustomerName), foldForSearch(asked.Mobile), asked.CustomerType,
    operatorIDFilter(call, Right.seeAllCustomers, asked.OperatorID), JSON.stringify(asked.LabelID), asked.type,
  ]
  const order = asked.Orderby === 'Receivables' ? `Receivables ${asked.UpDown === 1 ? 'desc' : 'asc'},` : ''
  return pageReply<Customer>(call, {
    columns: `${columns}, coalesce((${latestFollowUpSql}), '') as FollowUpContent`,
    from: 'customer',
    where: [[matchesFilterSql, ...values], [condition], asked.After !== 0 && ['CustomerID < ?', asked.After]],
    order: `${order} CustomerID desc`,
  }, asked)
}

const record = z.object({
  CustomerNumber: text, Name: text, Code: text, Linkman: text, Mobile: text, Tel: text, Address: text, LabelID: text, Description: text,
  InitalReceivables: money, CustomerType: int, MemberLevel: int, MemberNumber: text, OperatorID: int,
  OpenQuorvel: flag, CustomerStoreID: int,
} satisfies FieldsOf<
  Customer, 'CustomerID' | 'GroupID' | 'StoreID' | 'Created' | 'Receivables' | 'CardBalance' | 'MemberPoints' | 'CustomerStoreNo'
>)

/**
 * The employee who looks after a customer. The owner can choose anyone. Others can only take a new customer themselves, or
 * give up one of their own.
 */
const resolveSalespersonID = (call: Call, OperatorID: number, currentSalespersonID = call.UserID) => {
  const { Role, UserID } = call
  if (Role === 1) return OperatorID && OperatorID !== currentSalespersonID ? requireOperatorID(call, OperatorID) : OperatorID
  return currentSalespersonID === UserID && !OperatorID ? 0 : currentSalespersonID
}

const prepareCustomer = (call: Call, CustomerID: number, fields: z.infer<typeof record>) => {
  const Name = fields.Name.trim() || refuse('请输入客户名称')
  const CustomerNumber = fields.CustomerNumber.trim()
  if (CustomerNumber) checkNameIsUnique(call, 'customer', 'CustomerNumber', CustomerNumber, CustomerID, () => refuse('客户编号已经存在！', 202))
  // The owner recognises the linked store by its number, so this is always the store's own.
  const link = call.db.get<Pick<Customer, 'CustomerStoreID' | 'CustomerStoreNo'>>(
    'select StoreID as CustomerStoreID, StoreNo as CustomerStoreNo from store where StoreID = ?', fields.CustomerStoreID,
  ) ?? { CustomerStoreID: 0, CustomerStoreNo: 0 }
  return { ...fields, Name, CustomerNumber, ...link, ...buildSearchCodes(Name, fields.Code) }
}

const sendWelcomeSmsIfMember = (call: Call, { MemberLevel, Mobile, Name }: z.infer<typeof record>) => {
  if (MemberLevel) notifyBySms(call, SmsKind.memberJoined, Mobile, Name)
}

export const customerRoutes = [
  post('/customer/search/list', query, createCustomerPageReply, { right: Right.seeCustomers }),

  post('/customer/havecustomerfollowuplogget', query, (call, asked) =>
    createCustomerPageReply(call, asked, `exists (${latestFollowUpSql})`), { right: Right.seeCustomers }),

  get('/customers', call => {
    const operator = operatorIDFilter(call, Right.seeAllCustomers)
    return done(selectAll<Customer>(call, {
      columns,
      from: 'customer',
      where: [['StoreID = ?', call.StoreID], operator !== 0 && ['OperatorID = ?', operator]],
      order: 'CustomerID desc',
    }))
  }, { right: Right.seeCustomers, isSlowRead: true }),

  get('/customer/:customer', call => done(requireVisibleCustomer(call, Number(call.params.customer))), { right: Right.seeCustomers }),

  post('/customer', record.extend({
    Receivables: money, CardBalance: num, MemberPoints: num,
  }), (call, { Receivables, CardBalance, MemberPoints, ...body }) => {
    if (Math.min(CardBalance, MemberPoints) < 0) refuse('金额不能小于零')
    const earlierID = undoEarlierTryBalancesAndFindID(call, 'customer', Right.editCustomer)
    // The caller gets the new customer if they are a salesperson, or see only their own customers and so couldn't see it otherwise.
    const isOwn = !may(call) && (may(call, Right.ownSalesFigures) || !may(call, Right.seeAllCustomers))
    const customer = { ...body, OperatorID: resolveSalespersonID(call, body.OperatorID) || (isOwn ? call.UserID : 0) }
    const CustomerID = upsertRecord(call, 'customer', { CustomerID: earlierID }, {
      ...prepareCustomer(call, earlierID, customer), InitalReceivables: Receivables, Created: stamp(call.now),
    })
    addToBalance(call, 'customer', CustomerID, Receivables)
    addToBalance(call, 'card', CustomerID, CardBalance)
    addToBalance(call, 'points', CustomerID, MemberPoints)
    saveStoreLinks(call, 'CustomerID', CustomerID)
    if (!earlierID) sendWelcomeSmsIfMember(call, body)
    return created(CustomerID)
  }, { right: Right.seeCustomers }),

  put('/customer', record.extend({ CustomerID: int, Before: oldValues }), (call, { CustomerID, Before, ...sent }) => {
    const stored = requireVisibleCustomer(call, CustomerID)
    const change = cents(typedBalanceChange(sent.InitalReceivables, Before?.InitalReceivables))
    const asked = mergeEdit(sent, stored, Before)
    const LabelID = typeof Before?.LabelID === 'string' ? text.parse(mergeLabelIDs(stored.LabelID, Before.LabelID, sent.LabelID)) : asked.LabelID
    const customer = {
      ...asked,
      LabelID,
      InitalReceivables: money.parse(stored.InitalReceivables + change),
      OperatorID: resolveSalespersonID(call, asked.OperatorID, stored.OperatorID),
    }
    if (!call.db.update('customer', prepareCustomer(call, CustomerID, customer), { CustomerID, StoreID: call.StoreID })) refuse('该客户不存在或已被删除')
    addToBalance(call, 'customer', CustomerID, change)
    saveStoreLinks(call, 'CustomerID', CustomerID)
    if (!stored.MemberLevel) sendWelcomeSmsIfMember(call, customer)
    return saved()
  }, { right: Right.editCustomer }),

  del('/customer/:customer', call => {
    const { db, StoreID, params } = call
    const { CustomerID } = requireVisibleCustomer(call, Number(params.customer))
    if (isPartyInUse(call, 'customer', CustomerID)) refuse('已发生业务数据，无法直接删除', 205)
    clearPartyBalances(call, 'customer', CustomerID)
    db.run('delete from followuplog where StoreID = ? and CustomerID = ?', StoreID, CustomerID)
    db.run('delete from customeroffer where StoreID = ? and TargetID = ?', StoreID, CustomerID)
    return db.run('delete from customer where StoreID = ? and CustomerID = ?', StoreID, CustomerID) ? done() : refuse('该客户不存在或已被删除')
  }, { right: Right.deleteCustomer }),

  // The total of the customers whom the caller may see. The credit of one customer doesn't reduce the debt of another.
  get('/store/customer/receivables/sum', call => done(call.db.get<{ Sum: number }>(`
    select total(max(Units, 0)) / 10000 as Sum from balance join customer on customer.StoreID = balance.StoreID and CustomerID = ItemID
    where balance.StoreID = ?1 and Account = 'customer' and (?2 = 0 or OperatorID = ?2)`,
  call.StoreID, operatorIDFilter(call, Right.seeAllCustomers))?.Sum ?? 0), { right: Right.seeCustomers }),
]
