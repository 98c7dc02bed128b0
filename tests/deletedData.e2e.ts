import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import { createProof } from '#server/accounts/verificationCodes.ts'
import { hashPassword } from '#server/accounts/passwords.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { userRecord } from '#server/accounts/users.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, fillStoreDeletionDialog, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const secondStoreID = createStore(site.db, store.owner.userId, { ShopName: '晨光二店', IndustryID: 3 })
const PasswordHash = await hashPassword(hexMD5('abc123'))
site.db.update('user', { PasswordHash, DefaultStoreID: store.StoreID }, { UserID: store.owner.userId })

await store.addGoods({ ProductName: '龙井', RetailPrice: 10, InitialStock: 5, Amount: 5 })

const home = '/pages/index/index'
const owner = { UserID: store.owner.userId, Mobile: '13800000001' }

/** Adds a manager of both stores. */
const addManager = (name: string, Mobile: string) => {
  const UserID = store.addEmployee(name, 1)
  joinStore(site.db, secondStoreID, UserID, 1, new Date())
  site.db.update('user', { Mobile, PasswordHash, DefaultStoreID: store.StoreID }, { UserID })
  return { UserID, Mobile }
}

const openSignedInPhone = async ({ UserID, Mobile }: typeof owner, StoreID = store.StoreID) => {
  const page = await store.openPage(home, {
    token: openSession(site.db, UserID, StoreID), loginInfo: userRecord(site.db, UserID, StoreID), userId: UserID, Mobile,
  })
  await phoneActions(page).expectText('今日销售')
  return page
}

const signInAgain = async (page: Page, { Mobile }: typeof owner) => {
  await phoneActions(page).expectPage('login/login')
  await phoneActions(page).signIn(Mobile, 'abc123')
}

const confirmDialog = async (page: Page, reason: string) => {
  await page.getByRole('dialog').getByText(reason).waitFor()
  await phoneActions(page).confirm()
}

const amountField = (page: Page) => phoneActions(page).screen.getByPlaceholder('0.00')
const beginExpense = async (page: Page, amount: string) => {
  await page.goto(`${site.url}/#/pages/index/billing/billing?hover=3`)
  await amountField(page).fill(amount)
}

/** A phone that shows the first store, on which the user has begun an expense of 8 in the second store. */
const openPhoneWithExpenseInSecondStore = async (person: typeof owner) => {
  const page = await openSignedInPhone(person, secondStoreID)
  await beginExpense(page, '8')
  // As if another tab of this phone had switched to the first store.
  site.db.update('session', { StoreID: store.StoreID }, { UserID: person.UserID })
  await phoneActions(page).tapUnlessCovered('再记一笔')
  await confirmDialog(page, '门店已切换')
  await phoneActions(page).tap(/^晨光百货/)
  await phoneActions(page).expectPage('index/index')
  return page
}

/** Switches to the second store, where the expense of 8 must still be in its form. */
const expectExpenseInSecondStore = async (page: Page) => {
  await phoneActions(page).tap('切换门店')
  await phoneActions(page).tap(/^晨光二店/)
  await phoneActions(page).expectPage('index/billing/billing')
  expect(await amountField(page).inputValue()).toBe('8.00')
}

/** Calls the server as the owner does from another phone. */
const callAsOwner = async <T>(method: 'GET' | 'POST' | 'DELETE', path: string, payload?: object): Promise<T> =>
  (await site.server.inject({ method, url: `${apiRoot}${path}/${store.signIn(owner.UserID).token}`, payload })).json().Data
const addExpense = async (Pay: number) => callAsOwner<number>('POST', '/otherexpenditure', {
  Pay,
  SettleAccountID: (await callAsOwner<SettleAccount[]>('GET', '/settleaccounts'))[0]?.SettleAccountID,
})
const deleteStoreData = async () => {
  createProof(site, owner.Mobile, 'account')
  await callAsOwner('DELETE', `/store/data/clear/${store.StoreID}`)
  await addExpense(5000)
}
const findExpenses = () => site.db.all('select StoreID, Pay from otherexpenditure order by StoreID, OrderID')

const expectDataDeleted = async (page: Page) => {
  await confirmDialog(page, '店铺的数据已被删除')
  await phoneActions(page).expectPage('index/index')
}

test('after a store\'s data were deleted, its unfinished forms are discarded with a notice, and those of another store are kept', async () => {
  const seller = addManager('小赵', '13900000031')
  const page = await openPhoneWithExpenseInSecondStore(seller)
  const { tap, tapUnlessCovered } = phoneActions(page)
  await page.goto(`${site.url}/#/pages/index/billing/billing`)
  await documentActions(page).pickGoods('龙井', '2')
  await phoneActions(page).screen.getByRole('tab', { name: '支出' }).tap()
  await amountField(page).fill('30')

  await deleteStoreData()
  await tapUnlessCovered('再记一笔')
  await confirmDialog(page, '登录已过期')
  await signInAgain(page, seller)
  await expectDataDeleted(page)
  expect(findExpenses()).toEqual([{ StoreID: store.StoreID, Pay: 5000 }])

  await expectExpenseInSecondStore(page)
  await tap('再记一笔')
  await expectNotice(page, '新增支出单成功')
  expect(findExpenses()).toEqual([{ StoreID: store.StoreID, Pay: 5000 }, { StoreID: secondStoreID, Pay: 8 }])
})

test('after a store\'s data were deleted, a phone that still shows an old document can\'t delete a new one by mistake', async () => {
  const manager = addManager('小钱', '13900000032')
  const page = await openSignedInPhone(manager)
  const { tap, confirm, expectPage } = phoneActions(page)
  await page.goto(`${site.url}/#/pages/detail/funds/expense/expense?id=${await addExpense(3000)}`)
  await phoneActions(page).button('删除').waitFor()
  // The page is still loading data. If these requests were refused, a dialog would cover the button.
  await page.waitForTimeout(300)
  await deleteStoreData()
  await tap('删除')
  await confirm()
  await confirmDialog(page, '登录已过期')
  await signInAgain(page, manager)
  await expectPage('index/index')
  await tap('单据')
  await phoneActions(page).expectText('无记录')
  expect(findExpenses()).toContainEqual({ StoreID: store.StoreID, Pay: 5000 })
  expect(await page.getByText('店铺的数据已被删除').count()).toBe(0)
})

test('after deleting the store\'s data and signing in again, an owner can keep working, even in tabs that were already open', async () => {
  const page = await openPhoneWithExpenseInSecondStore(owner)
  const tab = await page.context().newPage()
  await beginExpense(tab, '40')
  await page.bringToFront()
  await page.goto(`${site.url}/#/pages/personal/pages/personal/security/stort/stort`)
  await phoneActions(page).tap('删除数据')
  await (await fillStoreDeletionDialog(site, page)).tap()
  await expectNotice(page, '删除成功')
  await signInAgain(page, owner)
  await phoneActions(page).expectPage('index/index')
  await tab.bringToFront()
  await expectDataDeleted(tab)
  await beginExpense(tab, '50')
  await phoneActions(tab).tap('再记一笔')
  await expectNotice(tab, '新增支出单成功')
  await page.bringToFront()
  await expectExpenseInSecondStore(page)
})

test('a form kept by an earlier release of the app can be saved after the update, even if the store\'s data were once deleted', async () => {
  site.db.update('store', { Book: 'another' }, { StoreID: store.StoreID })
  const page = await openSignedInPhone(owner)
  await beginExpense(page, '70')
  // Earlier builds didn't store to which data set the open pages belong, so remove that here.
  await page.evaluate(() => document.addEventListener('visibilitychange', () => {
    sessionStorage.setItem('vantrel.pages', (sessionStorage.getItem('vantrel.pages') ?? '').replaceAll('"Book":"another",', ''))
  }))
  await page.reload()
  await expect.poll(() => amountField(page).inputValue()).toBe('70.00')
  await phoneActions(page).tap('再记一笔')
  await expectNotice(page, '新增支出单成功')
})
