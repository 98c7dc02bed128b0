import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { OtherIncome, SettleAccount } from '#model/finance.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const accountPages = '/pages/personal/pages/personal/account'

const open = async (address: string) => {
  const phone = phoneActions(await store.openPage(address))
  return {
    ...phone,
    /** The total of all accounts, followed by the balance of each. */
    readBalances: async () => (await phone.screen.locator('.figures dd, .balance').allInnerTexts()).map(Number),
  }
}

const choosePicture = async (page: Page, tap: () => Promise<unknown>) => {
  const chooser = page.waitForEvent('filechooser')
  await tap()
  await (await chooser).setFiles({ name: 'picture.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await page.locator(topPage).getByRole('button', { name: '查看图片' }).waitFor()
}

const fetchSettleAccounts = () => store.callApi<SettleAccount[]>('GET', '/settleaccounts')
const findAccount = async (name: string) => (await fetchSettleAccounts()).find(({ SettleAccountName }) => SettleAccountName === name)
const addAccount = (SettleAccountName: string, Balance = 0) =>
  store.callApi<number>('POST', '/settleaccount', {
    SettleAccountName, Balance, AccountTypeID: 2, AccountName: '', Account: '', QRCode: '', UseQRCode: 0, IsDefault: 0,
  })
const addIncome = (SettleAccountID: number | undefined, Pay: number) => store.callApi<number>('POST', '/otherincome', { SettleAccountID, Pay })

test('a transfer between accounts is made once despite a double tap, and is refused if the account has too little money', async () => {
  const cash = (await findAccount('现金'))?.SettleAccountID
  await addIncome(cash, 400)
  const bank = await addAccount('银行', 50)

  const openTransferForm = async () => {
    const phone = await open(`${accountPages}/account`)
    await phone.expectText('450.00')
    await phone.tap('转账')
    for (const [field, account] of [['转出账户', '现金'], ['转入账户', '银行']] as const) {
      await phone.tap(field)
      await phone.page.getByRole('option', { name: new RegExp(`^${account} `) }).tap()
    }
    return phone
  }
  const [first, second] = [await openTransferForm(), await openTransferForm()]
  await first.field('转账金额').fill('150')
  await first.button('确认保存').dblclick()
  await expectNotice(first.page, '转账成功')
  await first.expectText('250.00')
  expect(await first.readBalances()).toEqual([450, 250, 0, 0, 0, 200])

  await second.field('转账金额').fill('300')
  await second.tap('确认保存')
  await expectNotice(second.page, '转出账户余额不足')
  for (const id of [cash, bank]) {
    const movementsPage = await open(`${accountPages}/flow?id=${id}&name=x`)
    await movementsPage.screen.getByRole('tab', { name: '转账流水' }).tap()
    await movementsPage.expectText('没有更多了')
    expect(await movementsPage.screen.getByText('￥150.00').count(), 'the total and one row').toBe(2)
  }
})

test('an account keeps its long number, its payment code, and money that comes in while it is being renamed', async () => {
  const { page, screen, tap, field, expectText, confirm } = await open(`${accountPages}/account`)
  await tap('添加')
  await field('账户名称').fill('工 行')
  await field('银行账号').fill('6222021234567890123')
  await screen.getByRole('switch', { name: '支付中使用二维码' }).tap()
  await choosePicture(page, () => tap('添加图片'))
  await tap('确认保存')
  await expectNotice(page, '新增成功')
  await tap('编辑')
  await tap('工行')
  await field('账户名称').fill('工商银行')
  await addIncome((await findAccount('工行'))?.SettleAccountID, 20)
  await tap('确认保存')
  await expectNotice(page, '编辑成功')
  await expectText('工商银行')
  expect(await findAccount('工商银行')).toMatchObject({
    Balance: 20, Account: '6222021234567890123', UseQRCode: 1, QRCode: expect.stringMatching(/^uploadfile/),
  })

  await tap('工商银行')
  await tap('删除')
  await confirm()
  await screen.getByRole('button', { name: '添加图片' }).waitFor()
  await field('当前余额').fill('0')
  await tap('确认保存')
  await expectNotice(page, '编辑成功')
  await expect.poll(() => findAccount('工商银行')).toMatchObject({ Balance: 0, QRCode: '' })
  await tap('工商银行')
  await tap('删除')
  await confirm()
  await expectNotice(page, '当前账户已有业务，不能删除')
})

test('the list of an account\'s movements loads to its end, and shows the new amount after one of its documents was edited', async () => {
  const id = await addAccount('备用金')
  const orders: number[] = []
  for (let Pay = 1; Pay <= 45; Pay++) orders.push(await addIncome(id, Pay))
  const { page, screen, tap, expectText } = await open(`${accountPages}/flow?id=${id}&name=备用金`)
  await expectText('备用金流水')
  await expectText('￥1035.00')
  await expectText(`SRD${orders.at(-1)}`)
  await screen.locator('.page-body').evaluate(body => new Promise<void>(done => {
    const scrollDown = () => {
      body.scrollTop = body.scrollHeight
      if (body.textContent.includes('没有更多了')) done()
      else setTimeout(scrollDown, 50)
    }
    scrollDown()
  }))
  await tap(new RegExp(`SRD${orders[0]}$`))
  await page.locator(`${topPage}[data-route="pages/detail/funds/income/income"]`).waitFor()
  await tap('修改')
  await screen.getByRole('textbox').first().fill('6')
  await choosePicture(page, () => tap('添加图片'))
  await tap('确认保存')
  await expectNotice(page, '收支单修改成功')
  await expectText('￥1040.00')
  // The edit gave the income a later time, so its row is now at the top.
  await screen.locator('.page-body').evaluate(body => { body.scrollTop = 0 })
  await screen.getByRole('button', { name: new RegExp(`￥6.00\\s*SRD${orders[0]}$`) }).waitFor()
  expect(await store.callApi<OtherIncome>('GET', `/otherincomegetbyorderid/${orders[0]}`))
    .toMatchObject({ Pay: 6, BillPic: expect.stringMatching(/^uploadfile/) })
})

test('accounts with long names that differ only at the end can be told apart where money is booked', async () => {
  for (const number of ['1234', '5678']) await addAccount(`中国建设银行乌鲁木齐分行${number}`)
  for (const address of [
    '/pages/index/billing/billing?saleButtonTag=3',
    '/pages/personal/pages/personal/memberSetting/memberRecharge?rechange=1',
  ]) {
    const { tap, button } = await open(address)
    await tap(/^账户/)
    await tap('中国建设银行乌鲁木齐分行5678')
    await expect.poll(() => button(/^账户/).innerText()).toContain('5678')
  }
})

test('above the buttons of a receipt, a long account name is shortened, so that it fits beside the customer', async () => {
  const [customer, account] = ['阿凡提超市', '中国建设银行乌鲁木齐分行人民路支行5678']
  await addAccount(account)
  const guestInfo = await store.callApi<Customer>('GET', `/customer/${await store.callApi<number>('POST', '/customer', { Name: customer })}`)
  const { tap, screen } = phoneActions(await store.openPage('/pages/index/billing/billing?saleButtonTag=3', { ...store.owner, guestInfo }))
  await tap(/^账户/)
  await tap(account)
  const findTop = async (name: string) => (await screen.getByRole('button', { name, exact: true }).boundingBox())?.y
  expect(await findTop(account)).toBe(await findTop(customer))
})

test('employees without the right see neither account balances nor movements', async () => {
  const clerk = store.signIn(store.addEmployee('小李', 3))
  for (const address of ['account', 'flow?id=1&name=x']) {
    const phone = await store.openPage(`${accountPages}/${address}`, { ...clerk, isMaster: false, roleStr: '16' })
    await phone.locator(topPage).getByText('没有相关权限').waitFor()
  }
})
