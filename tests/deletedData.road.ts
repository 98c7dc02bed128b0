import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import { prove } from '#server/accounts/codes.ts'
import { hashPassword } from '#server/accounts/passwords.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { userRecord } from '#server/accounts/users.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/newStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { hands, handsAtTill } from './hands.ts'
import { hears, proveOwner, startRoad } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
road.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const second = createStore(road.db, store.owner.userId, { ShopName: '晨光二店', IndustryID: 3 })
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

const phoneOf = async ({ UserID, Mobile }: typeof owner, StoreID = store.StoreID) => {
  const page = await store.phone(home, {
    token: openSession(road.db, UserID, StoreID), loginInfo: userRecord(road.db, UserID, StoreID), userId: UserID, Mobile,
  })
  await hands(page).reads('今日销售')
  return page
}

const signInAgain = async (page: Page, { Mobile }: typeof owner) => {
  await hands(page).at('login/login')
  await hands(page).signIn(Mobile, 'abc123')
}

/** The phone says why its person can't go on. */
const isLedAway = async (page: Page, why: string) => {
  await page.getByRole('dialog').getByText(why).waitFor()
  await hands(page).confirm()
}

const sum = (page: Page) => hands(page).screen.getByPlaceholder('0.00')
const beginExpense = async (page: Page, typed: string) => {
  await page.goto(`${road.url}/#/pages/index/billing/billing?hover=3`)
  await sum(page).fill(typed)
}

/** A phone in the first shop whose person has begun an expense of 8 in the second one. */
const phoneFromSecond = async (person: typeof owner) => {
  const page = await phoneOf(person, second)
  await beginExpense(page, '8')
  // Another tab has gone on to the first shop.
  road.db.update('session', { StoreID: store.StoreID }, { UserID: person.UserID })
  await hands(page).tap('再记一笔')
  await isLedAway(page, '门店已切换')
  await hands(page).tap(/^晨光百货/)
  await hands(page).at('index/index')
  return page
}

/** What was begun there has waited. */
const goesOnInSecond = async (page: Page) => {
  await hands(page).tap('切换门店')
  await hands(page).tap(/^晨光二店/)
  await hands(page).at('index/billing/billing')
  expect(await sum(page).inputValue()).toBe('8.00')
}

/** What the owner does on another phone. */
const ask = async <T>(method: 'GET' | 'POST' | 'DELETE', path: string, payload?: object): Promise<T> =>
  (await road.server.inject({ method, url: `${apiRoot}${path}/${store.signIn(owner.UserID).token}`, payload })).json().Data
const spend = async (Pay: number) => ask<number>('POST', '/otherexpenditure', {
  Pay,
  SettleAccountID: (await ask<SettleAccount[]>('GET', '/settleaccounts'))[0]?.SettleAccountID,
})
const beginAnew = async () => {
  prove(road, owner.Mobile, 'account')
  await ask('DELETE', `/store/data/clear/${store.StoreID}`)
  await spend(5000)
}
const expenses = () => road.db.all('select StoreID, Pay from otherexpenditure order by StoreID, OrderID')

const isTold = async (page: Page) => {
  await isLedAway(page, '店铺的数据已被删除')
  await hands(page).at('index/index')
}

test('what was begun before a shop\'s data were deleted is gone, and its person hears of it; what he has begun in another shop waits', async () => {
  const seller = employ('小赵', '13900000031')
  const page = await phoneFromSecond(seller)
  const { tap } = hands(page)
  await page.goto(`${road.url}/#/pages/index/billing/billing`)
  await handsAtTill(page).pick('龙井', '2')
  await hands(page).screen.getByRole('tab', { name: '支出' }).tap()
  await sum(page).fill('30')

  await beginAnew()
  await tap('再记一笔')
  await isLedAway(page, '登录已过期')
  await signInAgain(page, seller)
  await isTold(page)
  expect(expenses()).toEqual([{ StoreID: store.StoreID, Pay: 5000 }])

  await goesOnInSecond(page)
  await tap('再记一笔')
  await hears(page, '新增支出单成功')
  expect(expenses()).toEqual([{ StoreID: store.StoreID, Pay: 5000 }, { StoreID: second, Pay: 8 }])
})

test('who only looked at a document deletes nothing of what came since, and isn\'t bothered', async () => {
  const master = employ('小钱', '13900000032')
  const page = await phoneOf(master)
  const { tap, confirm, at } = hands(page)
  await page.goto(`${road.url}/#/pages/detail/funds/expense/expense?id=${await spend(3000)}`)
  await hands(page).button('删除').waitFor()
  await beginAnew()
  await tap('删除')
  await confirm()
  await isLedAway(page, '登录已过期')
  await signInAgain(page, master)
  await at('index/index')
  await tap('单据')
  await hands(page).reads('无记录')
  expect(expenses()).toContainEqual({ StoreID: store.StoreID, Pay: 5000 })
  expect(await page.getByText('店铺的数据已被删除').count()).toBe(0)
})

test('who deletes the data goes on at once, in his other tabs too', async () => {
  const page = await phoneFromSecond(owner)
  const tab = await page.context().newPage()
  await beginExpense(tab, '40')
  await page.bringToFront()
  await page.goto(`${road.url}/#/pages/personal/pages/personal/security/stort/stort`)
  await hands(page).tap('删除数据')
  await (await proveOwner(road, page)).tap()
  await hears(page, '删除成功')
  await signInAgain(page, owner)
  await hands(page).at('index/index')
  await tab.bringToFront()
  await isTold(tab)
  await beginExpense(tab, '50')
  await hands(tab).tap('再记一笔')
  await hears(tab, '新增支出单成功')
  await page.bringToFront()
  await goesOnInSecond(page)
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
