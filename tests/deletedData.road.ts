import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import { hashPassword } from '#server/accounts/passwords.ts'
import { apiRoot } from '#server/serving/app.ts'
import { storeSeeds } from '#server/serving/domains.ts'
import { createStore } from '#server/stores/newStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { hands, handsAtTill } from './hands.ts'
import { hears, proveOwner, startRoad } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
road.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const second = createStore(road.db, store.owner.userId, { ShopName: '晨光二店', IndustryID: 3 }, storeSeeds)
const PasswordHash = await hashPassword(hexMD5('abc123'))
road.db.update('user', { PasswordHash, DefaultStoreID: store.StoreID }, { UserID: store.owner.userId })

await store.addGoods({ ProductName: '龙井', RetailPrice: 10, InitialStock: 5, Amount: 5 })

const home = '/pages/index/index'
const owner = { UserID: store.owner.userId, Mobile: '13800000001' }

/** A master of both shops. */
const employ = (name: string, Mobile: string) => {
  const UserID = store.employ(name, 1)
  joinStore(road.db, second, UserID, 1, new Date())
  road.db.update('user', { Mobile, PasswordHash, DefaultStoreID: store.StoreID }, { UserID })
  return { UserID, Mobile }
}

const phoneOf = async ({ UserID, Mobile }: typeof owner) => {
  const page = await store.phone(home, { ...store.signIn(UserID), Mobile })
  await hands(page).reads('今日销售')
  return page
}

const signInAgain = async (page: Page, { Mobile }: typeof owner) => {
  await hands(page).at('login/login')
  await hands(page).signIn(Mobile, 'abc123')
}

const choose = async (page: Page, name: string) => {
  await hands(page).tap('切换门店')
  await hands(page).tap(new RegExp(`^${name}`))
}

const enter = async (page: Page, name: string) => {
  await choose(page, name)
  await page.getByRole('heading', { name }).waitFor()
}

/** Leads to the store through another tab, as long as this one shows something that is begun. */
const leaveFor = async (page: Page, name: string) => {
  const other = await page.context().newPage()
  await other.goto(`${road.url}/#${home}`)
  await enter(other, name)
  await other.close()
  await page.bringToFront()
  await hands(page).tap('再记一笔')
  await page.getByRole('dialog').getByText('门店已切换').waitFor()
  await hands(page).confirm()
  await hands(page).tap(new RegExp(`^${name}`))
  await hands(page).at('index/index')
}

const sum = (page: Page) => hands(page).screen.getByPlaceholder('0.00')
const beginExpense = async (page: Page, typed: string) => {
  await page.goto(`${road.url}/#/pages/index/billing/billing?hover=3`)
  await sum(page).fill(typed)
}

/** An expense that somebody else books. */
const spend = async (Pay: number) => {
  const ask = async <T>(method: 'GET' | 'POST', path: string, payload?: object): Promise<T> =>
    (await road.server.inject({ method, url: `${apiRoot}${path}/${store.signIn(owner.UserID).token}`, payload })).json().Data
  return ask<number>('POST', '/otherexpenditure', { Pay, SettleAccountID: (await ask<SettleAccount[]>('GET', '/settleaccounts'))[0]?.SettleAccountID })
}

const deleteData = async (page: Page) => {
  await page.bringToFront()
  await page.goto(`${road.url}/#/pages/personal/pages/personal/security/stort/stort`)
  await hands(page).tap('删除数据')
  await (await proveOwner(road, page)).tap()
  await hears(page, '删除成功')
  await signInAgain(page, owner)
  await hands(page).at('index/index')
}

const hearsOfDeletion = async (page: Page) => {
  await page.getByRole('dialog').getByText('店铺的数据已被删除').waitFor()
  await hands(page).confirm()
  await hands(page).at('index/index')
}

const expenses = () => road.db.all('select StoreID, Pay from otherexpenditure order by StoreID, OrderID')

test('once a shop\'s data are deleted its people begin anew there, and what they have begun in another shop waits', async () => {
  const [busy, idle] = [employ('小赵', '13900000031'), employ('小钱', '13900000032')]
  const page = await phoneOf(busy)
  const { tap, at } = hands(page)
  await enter(page, '晨光二店')
  await beginExpense(page, '8')
  await leaveFor(page, '晨光百货')
  await page.goto(`${road.url}/#/pages/index/billing/billing`)
  await handsAtTill(page).pick('龙井', '2')
  await hands(page).screen.getByRole('tab', { name: '支出' }).tap()
  await sum(page).fill('30')

  const other = await phoneOf(idle)
  await other.goto(`${road.url}/#/pages/detail/funds/expense/expense?id=${await spend(3000)}`)
  await hands(other).button('删除').waitFor()

  await deleteData(await phoneOf(owner))
  await spend(5000)

  // What he looked at is gone: he deletes nothing of what came since.
  await hands(other).tap('删除')
  await hands(other).confirm()
  await other.getByRole('dialog').getByText('登录已过期').waitFor()
  await hands(other).confirm()
  await signInAgain(other, idle)
  await hands(other).at('index/index')

  await tap('再记一笔')
  await page.getByRole('dialog').getByText('登录已过期').waitFor()
  await hands(page).confirm()
  await signInAgain(page, busy)
  await hearsOfDeletion(page)
  expect(expenses()).toEqual([{ StoreID: store.StoreID, Pay: 5000 }])

  await choose(page, '晨光二店')
  await at('index/billing/billing')
  expect(await sum(page).inputValue()).toBe('8.00')
  await tap('再记一笔')
  await hears(page, '新增支出单成功')
  expect(expenses()).toEqual([{ StoreID: store.StoreID, Pay: 5000 }, { StoreID: second, Pay: 8 }])
  // Who had nothing begun isn't bothered.
  expect(await other.getByText('店铺的数据已被删除').count()).toBe(0)
})

test('who deletes the data goes on at once, in his other tabs too', async () => {
  const page = await phoneOf(owner)
  const tab = await page.context().newPage()
  await beginExpense(tab, '40')
  await deleteData(page)
  await tab.bringToFront()
  await hearsOfDeletion(tab)
  await beginExpense(tab, '50')
  await hands(tab).tap('再记一笔')
  await hears(tab, '新增支出单成功')
  await page.bringToFront()
  await beginExpense(page, '60')
  await hands(page).tap('再记一笔')
  await hears(page, '新增支出单成功')
})

test('what an earlier build has kept goes on after the update, also where data were deleted before', async () => {
  road.db.update('store', { Book: 'another' }, { StoreID: store.StoreID })
  const page = await phoneOf(owner)
  await beginExpense(page, '70')
  // It kept no mark of the data.
  await page.evaluate(() => document.addEventListener('visibilitychange', () => {
    sessionStorage.setItem('vantrel.pages', (sessionStorage.getItem('vantrel.pages') ?? '').replaceAll('"Book":"another",', ''))
  }))
  await page.reload()
  await expect.poll(() => sum(page).inputValue()).toBe('70.00')
  await hands(page).tap('再记一笔')
  await hears(page, '新增支出单成功')
})
