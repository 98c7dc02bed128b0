/*
 * Tests customers, suppliers, labels, follow-up notes and member settings through the HTTP API,
 * with a new store for each test. Several tests turn on the `Before` object of an edit: only
 * fields named in it count as changed, and for debts the difference between the old and the new
 * value is booked. Where a test needs sales, it books them straight into the ledger instead of
 * entering documents. Steps within a test build on one another, so their order matters.
 */
import { expect, test, vi } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { MemberSetting } from '#model/member.ts'
import type { Supplier } from '#model/supplier.ts'
import { book } from '#server/ledger/ledger.ts'
import { customerDebtMovement } from '#server/ledger/movements.ts'
import { createStore } from '#server/stores/createStore.ts'
import { ownRecordsRole } from '#server/testing/testRoles.ts'
import { startTestStore } from '#server/testing/testStore.ts'

// Vitest moves this call above the imports, so the factory has to load its helper with import()
// itself.
vi.mock(import('#server/requests/roles.ts'), async original => (await import('#server/testing/testRoles.ts')).withOwnRecordsRole(original))

/**
 * The helpers return the new record's ID as a number, since later requests and ledger movements
 * need it.
 */
const shop = () => {
  const store = startTestStore()
  const { api } = store
  // `fields` comes last, so a test can replace the empty Receivables.
  const addCustomer = async (Name: string, fields: object = {}) =>
    Number((await api('POST', '/customer', { CustomerID: 0, Name, Receivables: '', ...fields })).Data)
  const addSupplier = async (SupplierName: string, Payables: number) =>
    Number((await api('POST', '/supplier', { SupplierID: 0, SupplierName, Payables })).Data)
  return { ...store, addCustomer, addSupplier }
}

test('customers are found by name, number, phone, type, label and debt; employees find only their own', async () => {
  const { api, addCustomer, addEmployee } = shop()
  // This role sees only customers whose OperatorID is the employee's own.
  const seller = addEmployee(ownRecordsRole)
  const other = await addCustomer('曾国藩', {
    Receivables: '100.5', CustomerNumber: 'K-1', Mobile: '13900000001', CustomerType: '1', LabelID: '1,11',
  })
  // The only customer assigned to the employee. It is also the only member and shares label 11
  // with the first customer, so the filters below can tell the two apart.
  await addCustomer('重庆饭店', { Receivables: 20, MemberLevel: 2, LabelID: '11', CustomerType: 0, OperatorID: seller.UserID })
  await addCustomer('李四', { Receivables: -5, Tel: '0571-8888', CustomerType: 0 })

  // With these values no filter applies: 0, -1 and the empty texts stand for "all".
  const query = {
    CustomerName: '', type: 0, CustomerID: 0, PageSize: 20, Page: 1, CustomerType: -1, OperatorID: 0,
    LabelID: '', Mobile: '', Orderby: 'Receivables', UpDown: 1,
  }
  const names = async (fields: object, from = api) => {
    const { Data, Amount } = await from<Customer[]>('POST', '/customer/search/list', { ...query, ...fields })
    // Amount is the number of matches. All of them fit on one page of 20 here, so it has to equal
    // the number of rows.
    expect(Amount).toBe(Data?.length)
    return Data?.map(({ Name }) => Name).join()
  }
  // With UpDown 1 the debts run 100.5, 20, -5; without a sort field the newest customer comes
  // first. 重 can be read with z or c, and 重庆 needs the c. An underscore must not work as an SQL
  // wildcard, which would find everyone. Label 1 must not match label 11, and "1,11" asks for
  // both.
  const cases: [fields: object, found: string][] = [
    [{}, '曾国藩,重庆饭店,李四'],
    [{ UpDown: 0 }, '李四,重庆饭店,曾国藩'],
    [{ Orderby: '' }, '李四,重庆饭店,曾国藩'],
    [{ CustomerName: 'zgf' }, '曾国藩'],
    [{ CustomerName: 'cqf' }, '重庆饭店'],
    [{ CustomerName: 'k-1' }, '曾国藩'],
    [{ CustomerName: '_' }, ''],
    [{ Mobile: '8888' }, '李四'],
    [{ type: 1 }, '曾国藩,重庆饭店'],
    [{ type: 2 }, '重庆饭店'],
    [{ CustomerType: '1' }, '曾国藩'],
    [{ LabelID: '1' }, '曾国藩'],
    [{ LabelID: '1,11' }, '曾国藩'],
    [{ LabelID: '11' }, '曾国藩,重庆饭店'],
  ]
  // Comparing the fields along with the names shows in a failure which case it was.
  for (const [fields, found] of cases) expect([fields, await names(fields)]).toEqual([fields, found])
  expect(await names({}, seller.api)).toBe('重庆饭店')
  // OperatorID 0 asks for everyone's customers, but the employee still doesn't find one that isn't
  // assigned to him.
  expect(await names({ OperatorID: 0, CustomerName: 'zgf' }, seller.api)).toBe('')
  expect((await seller.api<Customer[]>('GET', '/customers')).Data?.map(({ Name }) => Name)).toEqual(['重庆饭店'])
  expect((await seller.api('GET', `/customer/${other}`)).ret).toBe(-403)
  // 100.5 + 20: the -5 of the third customer isn't set off against the debts.
  expect((await api('GET', '/store/customer/receivables/sum')).Data).toBe(120.5)
})

test('entering a new debt in a customer\'s record adds only the difference, so sales since then still count', async () => {
  const { api, db, StoreID, addCustomer, addSupplier } = shop()
  const id = await addCustomer('张三', { Receivables: 100, CardBalance: '50', MemberPoints: 7 })
  const read = async () => (await api<Customer>('GET', `/customer/${id}`)).Data
  // Read before the sale is booked, so later edits send the outdated debt of 100, as an app would
  // whose form was open in the meantime.
  const loaded = await read()
  expect(loaded).toMatchObject({ Receivables: 100, InitalReceivables: 100, CardBalance: 50, MemberPoints: 7 })
  // Raises the debt from 100 to 130 without changing InitalReceivables.
  book({ db, StoreID }, { Kind: 'XSD', OrderID: 1, OrderDate: '2024-05-01' }, [customerDebtMovement(id, 30)])
  // Receivables is still 100 in this request, but `Before` names only Mobile, so the debt stays
  // 130.
  await api('PUT', '/customer', { ...loaded, Mobile: '13900000001', Before: { Mobile: '' } })
  // CardBalance 0 is ignored for the same reason, and the 50 stay on the card.
  await api('PUT', '/customer', { ...loaded, Name: '张老三', CardBalance: 0, Before: { Name: '张三' } })
  expect(await read()).toMatchObject({ Name: '张老三', Mobile: '13900000001', Code: loaded?.Code, Receivables: 130, CardBalance: 50 })
  await api('PUT', '/customer', { ...loaded, Receivables: 90, InitalReceivables: 90, Before: { Receivables: 100, InitalReceivables: 100 } })
  // 90 - 100 = -10, and 130 - 10 = 120. Both debt fields changed, but the difference counts once.
  expect(await read()).toMatchObject({ Receivables: 120, InitalReceivables: 90 })

  await addSupplier('大厂', 10)
  await addSupplier('小厂', 0)
  await addSupplier('多付', -3)
  const page = { SupplierName: '', Payables: 1, UpDown: 1, PageSize: 20, Page: 1, OrderBy: 0, OrderField: '', Orderby: 'Payables' }
  const { Data } = await api<Supplier[]>('POST', '/suppliers/page', page)
  // The supplier with a balance of 0 is left out, but not the one that was overpaid.
  expect(Data?.map(supplier => supplier.Payables)).toEqual([-3, 10])
})

test('an edit is refused if its result would be too large for the next edit, since nobody could correct it', async () => {
  const { api, addCustomer, addSupplier } = shop()
  const supplier = { SupplierID: await addSupplier('瓷厂', 0), SupplierName: '瓷厂' }
  const customer = { CustomerID: await addCustomer('张三', { LabelID: '1'.repeat(300) }), Name: '张三' }
  // The edit adds 9e9 - (-9e9) = 1.8e10 to a balance of 0, so the result is twice the number that
  // was sent.
  expect(await api('PUT', '/supplier', { ...supplier, InitalPayables: 9e9, Before: { InitalPayables: -9e9 } })).toMatchObject({ ret: -400 })
  expect(await api('PUT', '/customer', { ...customer, InitalReceivables: 9e9, Before: { InitalReceivables: -9e9 } })).toMatchObject({ ret: -400 })
  // `Before` says there were no labels, though 300 characters are stored. The new 300 would
  // therefore come on top of them.
  expect(await api('PUT', '/customer', { ...customer, LabelID: '2'.repeat(300), Before: { LabelID: '' } })).toMatchObject({ ret: -1 })
})

test('an edit can\'t leave a debt of less than a cent, which nobody could correct', async () => {
  const { api, addCustomer, addSupplier } = shop()
  const [CustomerID, SupplierID] = [await addCustomer('张三'), await addSupplier('瓷厂', 0)]
  // The difference is 0.0049. The ledger counts in units of 1/10000, so it could hold this as 49
  // units, but the balance has to stay 0.
  await api('PUT', '/customer', { CustomerID, Name: '张三', InitalReceivables: 0, Before: { InitalReceivables: -0.0049 } })
  await api('PUT', '/supplier', { SupplierID, SupplierName: '瓷厂', InitalPayables: 0, Before: { InitalPayables: -0.0049 } })
  expect(await api('GET', `/customer/${CustomerID}`)).toMatchObject({ Data: { Receivables: 0 } })
  expect((await api<Supplier[]>('GET', '/suppliers')).Data?.[0]?.Payables).toBe(0)
})

test('a customer whose name gets longer in capitals can still be edited', async () => {
  const { api, addCustomer } = shop()
  // 'ß' becomes 'SS' in capitals, so 500 characters can turn into 1000. The edit sends back the
  // whole record as it was read, with the texts derived from the name.
  const { Data } = await api<Customer>('GET', `/customer/${await addCustomer('ß'.repeat(500))}`)
  expect(await api('PUT', '/customer', { ...Data, Name: '张三' })).toMatchObject({ ret: 204 })
})

test('a customer\'s record shows the number of the linked store, even if the request names another one', async () => {
  const { api, db, owner, addCustomer } = shop()
  const CustomerStoreID = createStore(db, owner, { ShopName: '街角' })
  // The request claims 10001, but the store created above has number 10002.
  const id = await addCustomer('张三', { CustomerStoreID, CustomerStoreNo: 10001 })
  expect(await api('GET', `/customer/${id}`)).toMatchObject({ Data: { CustomerStoreNo: 10002 } })
})

test('a customer\'s duplicate number, a supplier\'s duplicate name and deleting a customer with documents are refused', async () => {
  const { api, db, StoreID, addCustomer, addSupplier, addEmployee } = shop()
  const busy = await addCustomer('张三', { CustomerNumber: '1' })
  const idle = await addCustomer('李四', { Receivables: 9 })
  const supplier = await addSupplier('大厂', 10)
  // Counterparty 1 stands for a customer. There are no movements, so the posting alone has to keep
  // this customer from being deleted.
  book({ db, StoreID }, { Kind: 'XSD', OrderID: 1, OrderDate: '2024-05-01', Counterparty: 1, CounterpartyID: busy }, [])
  const seller = addEmployee(ownRecordsRole).api
  // The cases run in this order: the last three look at what is left after the deletions. ' 1' is
  // a duplicate of '1' once it is trimmed, and customer 1 is the walk-in customer, who can't be
  // edited.
  const cases: [ret: number, ...request: Parameters<typeof api>][] = [
    [202, 'POST', '/customer', { Name: '王五', CustomerNumber: ' 1' }],
    [202, 'PUT', '/customer', { CustomerID: idle, Name: '李四', CustomerNumber: '1' }],
    [202, 'POST', '/supplier', { SupplierName: '大厂' }],
    [-1, 'PUT', '/customer', { CustomerID: 1, Name: '零售客户' }],
    [-1, 'POST', '/customer/customerlabelpost', { LabelName: ' ' }],
    [205, 'DELETE', `/customer/${busy}`],
    [200, 'DELETE', `/customer/${idle}`],
    [200, 'DELETE', `/supplier/${supplier}`],
    [200, 'GET', '/customer/2'],
    [200, 'GET', '/supplier/1'],
    [-1, 'GET', `/customer/${idle}`],
  ]
  for (const [ret, ...request] of cases) expect([request, (await api(...request)).ret]).toEqual([request, ret])
  // The customer isn't the employee's own, so he gets -403 and not the 205 that the owner gets for
  // a customer with documents.
  expect((await seller('DELETE', `/customer/${busy}`)).ret).toBe(-403)
  // The deleted customer owed 9, which must not remain in the total.
  expect((await api('GET', '/store/customer/receivables/sum')).Data).toBe(0)
})

test('employees can delete a follow-up note for 24 hours, the owner at any time', async () => {
  const { api, addCustomer, addEmployee } = shop()
  const { UserID, api: seller } = addEmployee(ownRecordsRole)
  const CustomerID = await addCustomer('张三', { OperatorID: UserID })
  const note = async (FollowUpDate: string) => Number((await seller('POST', '/customer/followuplogpost', {
    ID: 0, CustomerID, FollowUpContent: '回访', FollowUpDate,
  })).Data)
  const old = await note('2024-05-01 10:00:00')
  // An empty date becomes the current time, so this note is less than 24 hours old.
  const fresh = await note('')
  // An edited note keeps its date.
  await seller('PUT', '/customer/followuplogpost', { ID: old, FollowUpContent: '回访两次', FollowUpDate: new Date().toISOString() })
  // The route takes a store number at the end, but the handler doesn't read it.
  const remove = async (ID: number, as = seller) => (await as('DELETE', `/customer/followuplogdel/${ID}/1`)).ret
  // The requests run one after another. The old note has to survive two refusals, one for its age
  // and one for a customer the other employee can't see, before the owner deletes it.
  expect([await remove(old), await remove(old, addEmployee(ownRecordsRole).api), await remove(fresh), await remove(old, api)])
    .toEqual([-1, -403, 201, 201])
})

test('only members can recharge a card, but former members can still get a refund', async () => {
  const { api } = startTestStore()
  const { Data: CustomerID } = await api('POST', '/customer', { Name: '黄丽萍' })
  const pay = async (Pay: number) => (await api('PUT', '/customer/member/recharge', { CustomerID, PayType: 1, Pay })).ret
  // 1 - MemberLevel is the level before the switch: 0 when it becomes 1, and 1 when it becomes 0.
  const setLevel = (MemberLevel: number) =>
    api('PUT', '/customer', { CustomerID, Name: '黄丽萍', MemberLevel, Before: { MemberLevel: 1 - MemberLevel } })
  expect(await pay(100)).toBe(-1)
  await setLevel(1)
  expect(await pay(100)).toBe(204)
  await setLevel(0)
  // A negative payment is a refund. It returns the 100 paid in while the customer was a member.
  expect(await pay(-100)).toBe(204)
})

test('a new store has points and discounts switched off, and two people can edit different member settings at the same time', async () => {
  const { api } = startTestStore()
  const terms = async () => (await api<MemberSetting>('GET', '/customer/membersetting/detail')).Data
  const before = await terms()
  expect(before).toMatchObject({ ISDiscount: false, ISPoint: false, DiscountLevel1: 9.8, Point: 1, PointPay: 100, PointMax: 5000 })
  await api('PUT', '/customer/member/setting', { ...before, DiscountLevel1: 8.8, Before: { DiscountLevel1: 9.8 } })
  // Still sends the old DiscountLevel1 of 9.8, as a second person would who opened the settings
  // before the first edit. The 8.8 stays, since `Before` names only ISPoint.
  await api('PUT', '/customer/member/setting', { ...before, ISPoint: true, Before: { ISPoint: false } })
  expect(await terms()).toEqual({ ...before, DiscountLevel1: 8.8, ISPoint: true })
})
