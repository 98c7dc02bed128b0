/*
 * Drives phone pages in a browser and compares account, stock and card balances before and after.
 * One table of forms feeds two tests: in the first, the reply to a save is lost, the page is
 * reloaded and the document is saved again, changed or not; in the second, a date a year ahead has
 * to be confirmed. A third test books documents through the API and then edits them on their
 * pages. The cases share one store, so each begins with `stockUp`, and balances are compared with
 * a reading from the same case.
 */
import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const shelfID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '货架', Status: 1, Rank: 9 })
const atticID = await store.callApi<number>('POST', '/warehouse', { WarehouseName: '阁楼', Status: 1, Rank: 10 })
/**
 * The shelf and the attic exist by now, so the lowest ID is taken to reach the warehouse that the
 * store had before them.
 */
const mainWarehouseID = site.db.get<{ WarehouseID: number }>(
  'select min(WarehouseID) as WarehouseID from warehouse where StoreID = ?', store.StoreID,
)?.WarehouseID
const oil = await store.addGoods({ ProductName: '大豆油', RetailPrice: 80 })
const rice = await store.addGoods({ ProductName: '大米', RetailPrice: 8 })
await store.addGoods({ ProductName: '礼盒', RetailPrice: 200 })
for (const Name of ['张伟', '李建国']) await store.callApi('POST', '/customer', { Name, MemberLevel: 1 })

/**
 * Sets the stock of oil and rice to 50 in the main warehouse and on the shelf, to 0 in the attic, and fills the cash account
 * up to 1000.
 */
const stockUp = async () => {
  // A stock check sets absolute amounts, so it restores the stock whatever the last case moved.
  // The attic has to start at 0 because one case counts 20 there and expects a change of exactly
  // 20.
  for (const WarehouseID of [mainWarehouseID, shelfID, atticID]) await store.callApi('POST', '/productcheckstockpost', {
    ProductCheckStock: { WarehouseID },
    ProductCheckStockDetails: [oil, rice].map(({ ProductID }) => ({ ProductID, NewStockAmount: WarehouseID === atticID ? 0 : 50 })),
  })
  const cash = (await store.callApi<SettleAccount[]>('GET', '/settleaccounts')).find(({ SettleAccountName }) => SettleAccountName === '现金')
  // With 200 left in cash, 800 is booked as other income. A balance above 1000, for example after
  // a recharge, stays as it is.
  const Pay = 1000 - (cash?.Balance ?? 0)
  if (Pay > 0) await store.callApi('POST', '/otherincome', { SettleAccountID: cash?.SettleAccountID, Pay })
}

/** All balances by name: cash and bank accounts, the stock of each warehouse, and each customer's debt, card and points. */
const readBalances = () => new Map(site.db.all<{ name: string, amount: number }>(`
  select coalesce(a.SettleAccountName, p.ProductName || ' ' || w.WarehouseName, b.Account || ' ' || c.Name) as name,
    b.Units / 10000.0 as amount
  from balance b
  left join settleaccount a on b.Account = 'account' and a.SettleAccountID = b.ItemID
  left join product p on b.Account = 'stock' and p.ProductID = b.ItemID
  left join warehouse w on w.WarehouseID = b.PlaceID
  left join customer c on b.Account in ('customer', 'card', 'points') and c.CustomerID = b.ItemID`)
  .map(({ name, amount }) => [name, amount]))

const open = async (path: string) => {
  const form = phoneActions(await store.openPage(path))
  return {
    ...form,
    choose: async (row: string | RegExp, choice: string | RegExp) => {
      await form.tap(row)
      await form.page.getByRole('option', { name: choice }).tap()
    },
    count: (goods: string) => form.field(`数量 ${goods}`),
    /** Adds a product to the first list of the page, or with `list` = 1 to the second one. */
    pick: async (goods: string, list = 0) => {
      // The assembly page has one such button for each of its two lists.
      await form.screen.getByRole('button', { name: '添加' }).nth(list).tap()
      await form.tap(`增加 ${goods}`)
      await form.tap('选好了')
    },
  }
}
type Form = Awaited<ReturnType<typeof open>>
type Step = (form: Form) => Promise<unknown>

interface FormCase {
  path: string
  requestUrl: string
  /** Fills in the form for the first try. It takes more than half of the stock or money, so there isn't enough for a second document. */
  fillFirst: Step
  save: string
  done: string
  /**
   * For each correction: the step that makes it, the balance changes expected in the end, and the answer if the page asks
   * whether this is the same document.
   */
  correctionsByName: Record<string, [Step, Record<string, number>, dialogChoice?: string]>
}

/**
 * Types nothing after the reload, so the second save can only succeed if the page has brought back
 * the earlier entries.
 */
const keepUnchanged: Step = async () => {}
/**
 * Oil stands at 30 here, so it is set to 1 first and a single tap on the minus button is enough.
 * Rice keeps the quantity that picking gives it, which is why the cases expect moves of 1.
 */
const replaceOilByRice: Step = async ({ pick, count, tap }) => {
  await pick('大米')
  await count('大豆油').fill('1')
  await tap('减少 大豆油')
  await tap('删除 大豆油')
}
/**
 * The text field and the button are looked up inside the dialog because the stock check page has a
 * 保存 of its own. The wait lets the dialog close before 选好了 is tapped.
 */
const addCountedGoods = async ({ tap, page }: Form, goods: string, quantity: string) => {
  await tap('添加')
  await tap(goods)
  const sheet = page.getByRole('dialog', { name: goods })
  await sheet.getByRole('textbox', { name: '实存数量' }).fill(quantity)
  await sheet.getByRole('button', { name: '保存' }).tap()
  await sheet.waitFor({ state: 'hidden' })
  await tap('选好了')
}
const chooseMember = async ({ tap, screen }: Form, name: string) => {
  await tap(/^客户/)
  await screen.locator('.entry', { hasText: name }).getByRole('button').first().tap()
}

/**
 * The keys appear in the test titles, and the date test filters by the key 'a recharge', so
 * renaming that one means changing the filter too. A balance that is missing from the expected
 * changes must end as it began.
 */
const forms: Record<string, FormCase> = {
  'a transfer of money': {
    path: '/pages/personal/pages/personal/account/transfer', requestUrl: '**/accounttransfer/*', save: '确认保存', done: '转账成功',
    // If the correction to 900 were booked as a second document, cash would move by -1700 instead
    // of -900.
    fillFirst: async ({ choose, field }) => {
      await choose(/^转出账户/, /^现金/)
      await choose(/^转入账户/, /^银行卡/)
      await field('转账金额').fill('800')
    },
    correctionsByName: {
      'with no change': [keepUnchanged, { 现金: -800, 银行卡: 800 }],
      'with a new amount': [({ field }) => field('转账金额').fill('900'), { 现金: -900, 银行卡: 900 }],
      'with a new account': [({ choose }) => choose(/^转入账户/, /^微信/), { 现金: -800, 微信: 800 }],
    },
  },
  'a loss': {
    path: `/pages/goods/reportLoss/reportLoss?productID=${oil.ProductID}`, requestUrl: '**/scraporder/*', save: '保存', done: '保存成功',
    // The product comes from the address. No warehouse is chosen, and the unchanged case expects
    // the loss in 主仓库.
    fillFirst: async ({ field, screen }) => {
      await field('报损数量').fill('30')
      await screen.getByRole('radio').first().check()
    },
    correctionsByName: {
      'with no change': [keepUnchanged, { '大豆油 主仓库': -30 }],
      'with a new warehouse': [({ choose }) => choose(/^仓库名/, '货架'), { '大豆油 货架': -30 }],
    },
  },
  'a transfer of goods': {
    path: '/pages/warehouse/allocationBilling/allocationBilling', requestUrl: '**/stocktransfer/*', save: '确认保存', done: '保存成功',
    fillFirst: async ({ choose, pick, count }) => {
      await choose(/^调出仓库/, '主仓库')
      await choose(/^调入仓库/, '货架')
      await pick('大豆油')
      await count('大豆油').fill('30')
    },
    correctionsByName: {
      'with no change': [keepUnchanged, { '大豆油 主仓库': -30, '大豆油 货架': 30 }],
      'with a new warehouse': [({ choose }) => choose(/^调入仓库/, '阁楼'), { '大豆油 主仓库': -30, '大豆油 阁楼': 30 }],
      'with other products': [replaceOilByRice, { '大米 主仓库': -1, '大米 货架': 1 }],
    },
  },
  'an assembly': {
    path: '/pages/assemble/productassemble/productassemble', requestUrl: '**/productassemble/*', save: '确认保存', done: '保存成功',
    fillFirst: async ({ pick, count }) => {
      await pick('大豆油')
      await count('大豆油').fill('30')
      await pick('礼盒', 1)
    },
    correctionsByName: {
      'with no change': [keepUnchanged, { '大豆油 主仓库': -30, '礼盒 主仓库': 1 }],
      'with a new warehouse': [async ({ screen, page }) => {
        // Two buttons here read 主仓库. The second one belongs to the assembled goods: the gift box
        // ends up on the shelf, while the oil still leaves the main warehouse.
        await screen.getByRole('button', { name: '主仓库' }).nth(1).tap()
        await page.getByRole('option', { name: '货架' }).tap()
      }, { '大豆油 主仓库': -30, '礼盒 货架': 1 }],
      'with other products': [replaceOilByRice, { '大米 主仓库': -1, '礼盒 主仓库': 1 }],
    },
  },
  'a stock check': {
    path: '/pages/detail/inventory/inventory', requestUrl: '**/productcheckstockpost/*', save: '保存', done: '保存成功',
    // Counting 20 where 50 are in stock books -30, and a correction must undo that. With a new
    // warehouse only the attic changes, from 0 to 20; with another product oil returns to 50 and
    // rice falls from 50 to 10, which is -40.
    fillFirst: async form => {
      await form.choose(/^仓库/, '主仓库')
      await addCountedGoods(form, '大豆油', '20')
    },
    correctionsByName: {
      'with a new warehouse': [({ choose }) => choose(/^仓库/, '阁楼'), { '大豆油 阁楼': 20 }],
      'with other products': [async form => {
        await form.tap('删除 大豆油')
        await addCountedGoods(form, '大米', '10')
      }, { '大米 主仓库': -40 }],
    },
  },
  'a recharge': {
    path: '/pages/personal/pages/personal/memberSetting/memberRecharge?rechange=1',
    requestUrl: '**/member/recharge/*', save: '保存', done: '充值成功',
    // A new amount is taken as a correction without a question, but another member could also mean
    // a second recharge, so the page asks. 修改上一张 moves the 100 to the other card and leaves cash
    // at +100; 另记一张 keeps both recharges, so cash gains 200.
    fillFirst: async form => {
      await chooseMember(form, '张伟')
      await form.field('充值金额').fill('100')
    },
    correctionsByName: {
      'with a new amount': [({ field }) => field('充值金额').fill('90'), { 现金: 90, 'card 张伟': 90 }],
      'for another member, as a correction': [form => chooseMember(form, '李建国'), { 现金: 100, 'card 李建国': 100 }, '修改上一张'],
      'for another member, as a second recharge': [form => chooseMember(form, '李建国'), { 现金: 200, 'card 张伟': 100, 'card 李建国': 100 }, '另记一张'],
    },
  },
  'a paid expense claim': {
    path: '/pages/index/billing/myExpenses/myExpenses', requestUrl: '**/expenses/invoice//*', save: '保存', done: '保存成功',
    fillFirst: async ({ field, screen, choose }) => {
      await field('报销金额').fill('48')
      await screen.getByRole('radio', { name: '已报销' }).check()
      await choose(/^账户类型/, '现金')
    },
    correctionsByName: {
      'with a new amount': [({ field }) => field('报销金额').fill('45'), { 现金: -45 }],
      'with a new account': [({ choose }) => choose(/^账户类型/, '支付宝'), { 支付宝: -48 }],
    },
  },
}

const corrections = Object.entries(forms).flatMap(([name, { correctionsByName, ...sent }]) =>
  Object.entries(correctionsByName).map(([what, [correct, expected, dialogChoice]]) =>
    ({ ...sent, name, what, correct, expected, dialogChoice })))

test.each(corrections)('$name whose reply got lost is booked only once if it is then saved $what', async ({
  path, requestUrl, fillFirst, save, done, correct, expected, dialogChoice,
}) => {
  await stockUp()
  const before = readBalances()
  const form = await open(path)
  await fillFirst(form)
  // Set up only after the form is filled in, so that the save below is the next request to match
  // the pattern.
  await loseNextReply(form.page, requestUrl)
  await form.tap(save)
  await expectNotice(form.page, '网络异常')
  // The reload drops what the page held in memory. Most corrections touch a single field and rely
  // on the others being filled in again.
  await form.page.reload()
  await correct(form)
  await form.tap(save)
  if (dialogChoice) await form.page.getByRole('option', { name: dialogChoice }).tap()
  await expectNotice(form.page, done)
  await form.page.close()
  // A balance without an earlier row counts as 0, such as the card of a member who has never
  // recharged. Unchanged balances are dropped, so an unexpected move makes the comparison fail as
  // well.
  const moved = [...readBalances()].map(
    ([name, amount]) => [name, amount - (before.get(name) ?? 0)] as const,
  ).filter(([, amount]) => amount)
  expect(Object.fromEntries(moved)).toEqual(expected)
})

test.each(
  Object.entries(forms).filter(([name]) => name !== 'a recharge'),
)('%s dated a year ahead is saved only after the user has confirmed the date', async (
  _name, { path, fillFirst, save, done },
) => {
  await stockUp()
  const before = readBalances()
  const form = await open(path)
  await fillFirst(form)
  const day = await form.changeYear('ArrowDown')
  // The balances are checked at the start of each round. In the second round this proves that the
  // save answered with 取消 booked nothing.
  for (const dialogChoice of ['取消', '确定']) {
    expect(readBalances()).toEqual(before)
    await form.tap(save)
    await form.expectDateQuestion(day)
    await form.answerDialog(dialogChoice)
  }
  await expectNotice(form.page, done)
  expect(readBalances()).not.toEqual(before)
})

const line = { ProductID: rice.ProductID, Amount: 1, Price: 8, TotalPrice: 8, TotalPriceFinal: 8 }
const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '吴老板', Receivables: 50 })
/**
 * Three years ahead, so the date still lies in the future once the test has turned it back by a
 * year.
 */
const farDay = `${new Date().getFullYear() + 3}-05-03`
/**
 * The sale and the purchase set `Pay: 8` after spreading this, so they are paid in full; the
 * receipt, the income and the reservation keep 5.
 */
const paid = { Pay: 5, SettleAccountID: 1, OrderDate: `${farDay} 09:00:00` }

test.each([
  [
    'sale', '/salesorderinfo',
    { SalesOrder: { CustomerID: 1, ...paid, TotalPrice: 8, TotalPriceFinal: 8, Pay: 8 }, SaleOrderProducts: [line] },
    'detail/sales/saleOrder/saleOrder?orderID',
  ],
  [
    'purchase', '/purchaseorder',
    { PurchaseOrder: { SupplierID: 1, ...paid, TotalPrice: 8, TotalPriceFinal: 8, Pay: 8 }, PurchaseOrderProducts: [line] },
    'detail/purchases/purchaseOrder/purchaseOrder?orderID',
  ],
  ['receipt', '/collectionorder', { CustomerID, ...paid }, 'detail/sales/salePayment/salePayment?orderID'],
  ['income', '/otherincome', paid, 'detail/funds/income/income?id'],
  [
    'reservation', '/sales/reserveorder',
    { ReserveOrder: { CustomerID, ...paid, DeliveryDate: paid.OrderDate }, ReserveOrderProducts: [line] },
    'index/orderList/crud/edit?id',
  ],
  [
    'expense claim', '/expenses/invoice',
    {
      Price: 5, ExpensesInvoiceTypeID: 1, ClerkID: store.owner.userId, PayeeAccountTypeID: 1, Status: 2,
      ExpensesTime: Date.parse(farDay) / 1000,
    },
    'detail/baoxiao/weibaoxiao/weibaoxiao?info',
  ],
])('a saved %s that is dated years ahead asks about the date only if the date was changed', async (kind, address, document, page) => {
  await stockUp()
  const ID = await store.callApi<number>('POST', address, document)
  // The expense claim page takes an object with the ID as encoded JSON, the other pages take the
  // bare ID.
  const form = phoneActions(await store.openPage(`/pages/${page}=${kind === 'expense claim' ? encodeURIComponent(JSON.stringify({ ID })) : ID}`))
  if (kind !== 'reservation' && kind !== 'expense claim') await form.tap('修改')
  const save = () => form.tap(/^(确认)?保存/)
  const day = await form.changeYear('ArrowUp')
  await save()
  await form.expectDateQuestion(day)
  await form.answerDialog('取消')
  // The field has been touched but holds the saved date again. Only the remark differs now, so
  // this save must go through without a question.
  expect(await form.changeYear('ArrowDown')).toBe(farDay)
  await form.field('备注').fill('已核对')
  await save()
  await expectNotice(form.page, '成功')
})
