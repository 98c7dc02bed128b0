/*
 * Tests expense claims through the API: their effect on account balances, their lists and totals,
 * who may change them, and the items and remarks offered for them. Each test calls `open` for a
 * store of its own, so its claims are numbered from 1 and the tests can name them by number.
 * `claim` builds a valid form from which a test changes single fields, and `list` reads back what
 * was stored. Balances are read beside the replies, to show that a refusal or an edit left the
 * right amount of money in the accounts.
 */
import { expect, test } from 'vitest'
import type { ClaimCommonRemark, ExpensesClerk, ExpensesInvoice, ExpensesInvoiceType } from '#model/claim.ts'
import type { FundOrderPage, SettleAccountOrder } from '#model/finance.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

/**
 * `Date.parse` reads a day without a time as UTC, so 2024-05-06 gives 1714953600, a multiple of
 * 86400. That is how `toClaimDay` recognizes a plain day.
 */
const midnight = (day: string) => Date.parse(day) / 1000

const open = async () => {
  const store = await startFilledTestStore()
  const { api, owner, cash } = store
  // By default a claim isn't reimbursed yet. The price is a text here, and comes back from the
  // list as the number 48.5.
  const claim = (changed: object = {}) => ({
    ExpensesInvoiceTypeID: 1, ClerkID: owner, Price: '48.5', ExpensesTime: midnight('2024-05-06'),
    Status: 2, PayeeAccountTypeID: cash, Desc: '停车费', ...changed,
  })
  // The page is large enough for all claims of these tests. A reply without `Data` also gives an
  // empty list, so tests that expect no claims check the refusal separately.
  const list = async (asked: object = {}) =>
    (await api<ExpensesInvoice[]>('POST', '/expenses/invoice/pagelist', { Page: 1, PageSize: 999, ...asked })).Data ?? []
  return { ...store, claim, list }
}

// 253,402,300,800 is the first second of the year 10000, the lowest number above the allowed
// range, and -1 is the highest below it. 1e14 is even beyond what a `Date` can hold.
test.each([1e14, 253_402_300_800, -1])('an expense claim with an impossible date is refused: %d seconds since 1970', async seconds => {
  const { api, claim, list } = await open()
  const refusal = { ret: -1, Msg: '这个日期不存在，请重新选择' }
  expect(await api('POST', '/expenses/invoice', claim({ ExpensesTime: seconds }))).toMatchObject(refusal)
  expect(await api('POST', '/expenses/invoice/pagelist', { End: seconds })).toMatchObject(refusal)
  expect(await list()).toEqual([])
})

test('an expense claim takes money from its account only while it is marked as reimbursed', async () => {
  const { api, readBalances, cash, bank, claim, list } = await open()
  expect(await api('POST', '/expenses/invoice', claim())).toMatchObject({ ret: 201, Data: 1 })
  expect(readBalances().cash).toBe(0)
  // Each change starts from the default claim, not from the one stored before. It returns the
  // reply's code, then the balances of cash and bank.
  const change = async (changed: object) => [
    (await api('PUT', '/expenses/invoice', claim({ ID: 1, ...changed }))).ret,
    readBalances().cash,
    readBalances().bank,
  ]
  expect(await change({ Status: 1 })).toEqual([204, -48.5, 0])
  expect(await list()).toMatchObject([{
    ID: 1, InvoiceNo: '1', Price: 48.5, Status: 1, ExpensesTime: midnight('2024-05-06'),
    ExpensesInvoiceTypeName: '交通费', UserName: '王店长', PayeeAccountTypeID: cash,
  }])
  // Booking again replaces the earlier movement: the 48.5 return to cash, and the bank pays the
  // new price of 50.
  expect(await change({ Status: 1, PayeeAccountTypeID: bank, Price: 50 })).toEqual([204, 0, -50])
  expect(await change({ Status: 2 })).toEqual([204, 0, 0])
  // Account and price are the defaults again, so cash pays 48.5 and the bank nothing.
  expect(await change({ Status: 1 })).toEqual([204, -48.5, 0])
  await api('DELETE', '/expenses/invoice/1')
  expect([readBalances().cash, await list()]).toEqual([0, []])
})

test('each page of expense claims has the total of all pages, and that of each month', async () => {
  const { api, db, claim } = await open()
  await api('POST', '/expenses/invoice', claim({ Price: 1 }))
  await api('POST', '/expenses/invoice', claim({ Price: 0.5, Status: 1, ExpensesTime: midnight('2023-12-31') }))
  // A copy needs a number of its own, so every column except `OrderID` is taken over from the
  // first claim.
  const columns = db.all<{ name: string }>(`select name from pragma_table_info('expensesinvoice') where name <> 'OrderID'`)
    .map(({ name }) => name)
    .join()
  // The copies get the numbers 3 to 1010. With the first claim that makes 1009 claims of 1 in May
  // 2024, beside the one of 0.5 in December 2023.
  db.run(
    `insert into expensesinvoice (OrderID, ${columns}) select value, ${columns} from expensesinvoice, json_each(?) where OrderID = 1`,
    JSON.stringify(Array.from({ length: 1008 }, (_, index) => index + 3)),
  )
  const ask = (asked: object) => api('POST', '/expenses/invoice/pagelist', { PageSize: 20, ...asked })
  // The third page still has the totals of all 1010 claims: 1009 + 0.5 = 1009.5. Months have no
  // leading zero, so May is '2024-5'.
  expect(await ask({ Page: 3 })).toMatchObject({
    Amount: 1010, Sum: 1009.5, Days: [{ Day: '2023-12', Count: 1, Sum: 0.5 }, { Day: '2024-5', Count: 1009, Sum: 1009 }],
  })
  // The filter counts for the totals too: only the claim of 0.5 is reimbursed.
  expect(await ask({ Page: 1, Status: 1 })).toMatchObject({ Amount: 1, Sum: 0.5 })
})

test('a reimbursed claim is in the account\'s flow on the day on which it was paid', async () => {
  const { api, cash, claim } = await open()
  const today = new Date().toDateString()
  // This claim is reimbursed from the start, so it counts as paid on its own day, 2024-05-06. The
  // next one is marked by an edit, and so is paid today.
  await api('POST', '/expenses/invoice', claim({ Status: 1 }))
  await api('POST', '/expenses/invoice', claim())
  await api('PUT', '/expenses/invoice', claim({ ID: 2, Status: 1 }))
  // Editing a reimbursed claim doesn't pay it again.
  await api('PUT', '/expenses/invoice', claim({ ID: 1, Status: 1, Desc: '洗车' }))
  const flow = await api<SettleAccountOrder[]>('POST', '/settleaccountorders', { ID: cash, Page: 1, PageSize: 20 })
  // The latest payment comes first. The third edit has changed neither the day of claim 1 nor the
  // number of its entries.
  expect(flow.Data?.map(({ Name, OrderID, TotalPrice, OrderDate }) => [Name, OrderID, TotalPrice, new Date(OrderDate).toDateString()]))
    .toEqual([['报销', 2, -48.5, today], ['报销', 1, -48.5, 'Mon May 06 2024']])
  // Both payments add up to 2 × 48.5 = 97, shown without a minus sign. The empty object matches
  // any second entry, but there must be exactly two.
  const funds = await api<FundOrderPage>('POST', '/incomeandexpenses/orders/statis/search/2', { Page: 1, PageSize: 20, SearchType: '报销' })
  expect(funds.Data).toMatchObject({ StatisMoney: 97, Datas: [{ OrderType: 'BX', Name: '报销' }, {}] })
})

test('employees can change only their own claims, and only until these are reimbursed', async () => {
  const { api, claim, readBalances, addEmployee } = await open()
  const { UserID: seller, api: own } = addEmployee(4, '小杨')
  // A form with an `ID` is an edit, one without is a new claim.
  const save = async (changed: object) =>
    (await own(('ID' in changed) ? 'PUT' : 'POST', '/expenses/invoice', claim({ ClerkID: seller, ...changed }))).ret
  const remove = async (ID: number) => (await own('DELETE', `/expenses/invoice/${ID}`)).ret
  // The refused first try takes no number, so the employee's claim is number 1. They can edit it,
  // but not mark it as reimbursed, be it new or stored.
  expect([await save({ Status: 1 }), await save({ RequestID: 'mine' }), await save({ ID: 1, Price: 50 }), await save({ ID: 1, Status: 1 })])
    .toEqual([-403, 201, 204, -403])
  // This claim, number 2, is entered by the owner. The employee's edit names the employee as
  // clerk, but what counts is who entered the claim.
  await api('POST', '/expenses/invoice', claim())
  expect([await save({ ID: 2, Price: 1 }), await remove(2)]).toEqual([-403, -403])

  await api('PUT', '/expenses/invoice', claim({ ID: 1, Status: 1 }))
  // The employee can no longer change the reimbursed claim: not by an edit, not by sending its first form again, and not by deleting it.
  expect([await save({ ID: 1 }), await save({ RequestID: 'mine', Price: 9 }), await remove(1), readBalances().cash])
    .toEqual([-403, -1, -403, -48.5])
  // The owner takes back the reimbursement. The claim still belongs to the employee who entered
  // it, although this form names another clerk, so they can delete it again.
  await api('PUT', '/expenses/invoice', claim({ ID: 1 }))
  expect(await remove(1)).toBe(200)
})

test('an invalid expense claim is refused with the reason, and doesn\'t move any money', async () => {
  const { api, readBalances, claim, list } = await open()
  const wrong: [object, string][] = [
    [{ Price: 0 }, '请输入正确的金额'],
    [{ Price: -48.5 }, '请输入正确的金额'],
    [{ ExpensesInvoiceTypeID: 99 }, '该项目不存在或已被删除'],
    [{ ClerkID: 99 }, '所选员工已不在本店，请重新选择'],
    [{ PayeeAccountTypeID: 99 }, '结算账户不存在，请重新选择'],
    [{ PayeeAccountTypeID: '现金' }, '提交的内容有误，请检查后重试'],
  ]
  for (const [changed, Data] of wrong) {
    // Each form is marked as reimbursed, so that one accepted by mistake would show in the cash
    // balance.
    expect(await api('POST', '/expenses/invoice', claim({ Status: 1, ...changed }))).toMatchObject({ Data })
  }
  expect([readBalances().cash, await list()]).toEqual([0, []])
})

test('if two people edit the same claim, the second one is refused', async () => {
  const { api, claim, list } = await open()
  await api('POST', '/expenses/invoice', claim())
  const [{ Version } = { Version: 0 }] = await list({ ID: 1 })
  const change = async (Price: number) => (await api('PUT', '/expenses/invoice', claim({ ID: 1, Version, Price }))).ret
  // The elements are awaited one after the other, so the first edit is finished before the second
  // starts. Both send the version read above, which the first has already raised by 1.
  expect([await change(30), await change(40)]).toEqual([204, -409])
  expect(await list({ ID: 1 })).toMatchObject([{ Price: 30, Version: Number(Version) + 1 }])
})

test('expense claims are found by day, item, employee, status and remark', async () => {
  const { api, claim, list, addEmployee } = await open()
  const { UserID: colleague } = addEmployee(4, '阿强')
  await api('POST', '/expenses/invoice', claim())
  // The second claim differs from the first in day, item, employee, status and remark, so every
  // filter can tell the two apart.
  await api('POST', '/expenses/invoice', claim({
    ClerkID: colleague, ExpensesInvoiceTypeID: 2, ExpensesTime: midnight('2024-05-07'), Desc: '工作餐', Status: 1,
  }))
  const found = async (asked: object) => (await list(asked)).map(({ ID }) => ID)
  // The app sends `Start` as 0:00 in UTC on the first day, and `End` as 16:00 in UTC on the last day.
  const days = (from: string, to: string) => ({ Start: midnight(from), End: midnight(to) + 57600 })
  // A `ClerkID` other than 0 makes the name count for nothing, so the unknown number finds no
  // claim although '阿' would match. An empty `ClerkID` is read as 0, and then the part of a name
  // is enough.
  expect(await Promise.all([
    {}, days('2024-05-06', '2024-05-06'), days('2024-05-07', '2024-05-31'),
    { ExpensesInvoiceSearchType: '2,3' }, { ClerkID: colleague, ClerkUserName: '阿强' },
    { ClerkID: 99999999, ClerkUserName: '阿' }, { ClerkID: '', ClerkUserName: '阿' }, { Status: 2 }, { Desc: '停车' },
  ].map(found))).toEqual([[2, 1], [1], [2], [2], [2], [], [2], [1], [1]])
})

test('a store can add and delete items for claims, except for those in use or shared by all stores', async () => {
  const { api, claim } = await open()
  const items = async () => (await api<ExpensesInvoiceType[]>('GET', '/expenses/invoice/type/list')).Data ?? []
  const builtIn = await items()
  const save = (item: object) => api('PUT', '/expenses/invoice/type', item)
  // In this order: a new item, a name that a shared item already has, an empty name, and a change
  // to a shared item.
  expect([
    await save({ Name: '清洁用品费', Icon: '21' }),
    await save({ Name: '交通费' }),
    await save({ Name: '' }),
    await save({ ID: 1, Name: '路费' }),
  ])
    .toMatchObject([{ ret: 204 }, { ret: 202 }, { Data: '名称不能为空' }, { Data: '系统项目不可以删除/修改哦~' }])
  // A new item stands at the end of the list, after the shared ones.
  const own = (await items()).at(-1)
  expect(own).toMatchObject({ Name: '清洁用品费', Icon: '21' })

  const remove = async (ID = 0) => (await api('DELETE', `/expenses/invoice/type/${ID}`)).Data
  await api('POST', '/expenses/invoice', claim({ ExpensesInvoiceTypeID: own?.ID }))
  // The store's own item can't be deleted while a claim uses it, and a shared one not at all.
  // After the claim is gone, the same request succeeds.
  expect([await remove(own?.ID), await remove(1)]).toEqual(['报销单据项中存在此项', '系统项目不可以删除/修改哦~'])
  await api('DELETE', '/expenses/invoice/1')
  await remove(own?.ID)
  // This shows that the own item is gone, and also that the refused changes left the shared items
  // as they were.
  expect(await items()).toEqual(builtIn)
})

test('for a new claim, the list of employees begins with the caller, and the suggested remarks end with the latest one', async () => {
  const { api, claim, addEmployee } = await open()
  const { api: own } = addEmployee(4, '阿强')
  // `IsJob: -1` turns off the filter, so employees are listed whether they are valid or not.
  const clerks = await own<ExpensesClerk[]>('POST', '/expenses/clerk/pagelist', { IsJob: -1, PageSize: 10, Page: 1 })
  expect(clerks.Data?.map(({ UserName }) => UserName)).toEqual(['阿强', '王店长'])

  // The claims are sent one by one, as their order decides that of the remarks. The repeated '停车费'
  // moves to the end instead of being listed twice, and the empty remark isn't listed.
  for (const Desc of ['停车费', '打车', '停车费', '']) await api('POST', '/expenses/invoice', claim({ Desc }))
  const remarks = async () => (await api<ClaimCommonRemark[]>('GET', '/expenses/eicomoondesc/list')).Data ?? []
  expect((await remarks()).map(({ Desc }) => Desc)).toEqual(['打车', '停车费'])
  // The first remark is '打车', which claim 2 has.
  await api('DELETE', `/expenses/eicomoondesc/${(await remarks())[0]?.ID}`)
  // Editing another field of a claim doesn't add its deleted remark to the list again.
  await api('PUT', '/expenses/invoice', claim({ ID: 2, Desc: '打车', Price: 9 }))
  expect((await remarks()).map(({ Desc }) => Desc)).toEqual(['停车费'])
})
