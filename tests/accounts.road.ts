import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { OtherIncome, SettleAccount } from '#model/finance.ts'
import { hands } from './hands.ts'
import { hears, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
const pages = '/pages/personal/pages/personal/account'

const open = async (address: string) => {
  const phone = hands(await store.phone(address))
  return {
    ...phone,
    /** What the list of accounts shows, its sum first. */
    figures: async () => (await phone.screen.locator('.figures dd, .balance').allInnerTexts()).map(Number),
  }
}

const choosePicture = async (page: Page, tap: () => Promise<unknown>) => {
  const chooser = page.waitForEvent('filechooser')
  await tap()
  await (await chooser).setFiles({ name: 'picture.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await page.locator(top).getByRole('button', { name: '查看图片' }).waitFor()
}

const accounts = () => store.ask<SettleAccount[]>('GET', '/settleaccounts')
const named = async (name: string) => (await accounts()).find(({ SettleAccountName }) => SettleAccountName === name)
const add = (SettleAccountName: string, Balance = 0) =>
  store.ask<number>('POST', '/settleaccount', {
    SettleAccountName, Balance, AccountTypeID: 2, AccountName: '', Account: '', QRCode: '', UseQRCode: 0, IsDefault: 0,
  })
const earn = (SettleAccountID: number | undefined, Pay: number) => store.ask<number>('POST', '/otherincome', { SettleAccountID, Pay })

test('money moves between two accounts once, and only as much as is there', async () => {
  const cash = (await named('现金'))?.SettleAccountID
  await earn(cash, 400)
  const bank = await add('银行', 50)

  const begin = async () => {
    const phone = await open(`${pages}/account`)
    await phone.reads('450.00')
    await phone.tap('转账')
    for (const [end, account] of [['转出账户', '现金'], ['转入账户', '银行']] as const) {
      await phone.tap(end)
      await phone.page.getByRole('option', { name: new RegExp(`^${account} `) }).tap()
    }
    return phone
  }
  const [first, second] = [await begin(), await begin()]
  await first.field('转账金额').fill('150')
  await first.button('确认保存').dblclick()
  await hears(first.page, '转账成功')
  await first.reads('250.00')
  expect(await first.figures()).toEqual([450, 250, 0, 0, 0, 200])

  await second.field('转账金额').fill('300')
  await second.tap('确认保存')
  await hears(second.page, '转出账户余额不足')
  for (const id of [cash, bank]) {
    const flow = await open(`${pages}/flow?id=${id}&name=x`)
    await flow.screen.getByRole('tab', { name: '转账流水' }).tap()
    await flow.reads('没有更多了')
    expect(await flow.screen.getByText('￥150.00').count(), 'the sum and one row').toBe(2)
  }
})

test('an account keeps its long number, its payment code, and what is sold while it is renamed', async () => {
  const { page, screen, tap, field, reads, confirm } = await open(`${pages}/account`)
  await tap('添加')
  await field('账户名称').fill('工 行')
  await field('银行账号').fill('6222021234567890123')
  await screen.getByRole('switch', { name: '支付中使用二维码' }).tap()
  await choosePicture(page, () => tap('添加图片'))
  await tap('确认保存')
  await hears(page, '新增成功')
  await tap('编辑')
  await tap('工行')
  await field('账户名称').fill('工商银行')
  await earn((await named('工行'))?.SettleAccountID, 20)
  await tap('确认保存')
  await hears(page, '编辑成功')
  await reads('工商银行')
  expect(await named('工商银行')).toMatchObject({
    Balance: 20, Account: '6222021234567890123', UseQRCode: 1, QRCode: expect.stringMatching(/^uploadfile/),
  })

  await tap('工商银行')
  await tap('删除')
  await confirm()
  await screen.getByRole('button', { name: '添加图片' }).waitFor()
  await field('当前余额').fill('0')
  await tap('确认保存')
  await hears(page, '编辑成功')
  expect(await named('工商银行')).toMatchObject({ Balance: 0, QRCode: '' })
  await tap('工商银行')
  await tap('删除')
  await confirm()
  await hears(page, '当前账户已有业务，不能删除')
})

test('the flow goes on over several pages, and shows what was corrected in one of its documents', async () => {
  const id = await add('备用金')
  const orders: number[] = []
  for (let Pay = 1; Pay <= 45; Pay++) orders.push(await earn(id, Pay))
  const { page, screen, tap, reads } = await open(`${pages}/flow?id=${id}&name=备用金`)
  await reads('备用金流水')
  await reads('￥1035.00')
  await reads(`SRD${orders.at(-1)}`)
  await screen.locator('.page-body').evaluate(body => new Promise<void>(done => {
    const down = () => {
      body.scrollTop = body.scrollHeight
      if (body.textContent.includes('没有更多了')) done()
      else setTimeout(down, 50)
    }
    down()
  }))
  await tap(new RegExp(`SRD${orders[0]}$`))
  await page.locator(`${top}[data-route="pages/detail/funds/income/income"]`).waitFor()
  await tap('修改')
  await screen.getByRole('textbox').first().fill('6')
  await choosePicture(page, () => tap('添加图片'))
  await tap('确认保存')
  await hears(page, '收支单修改成功')
  await reads('￥1040.00')
  // It stands where the time of its correction puts it.
  await screen.locator('.page-body').evaluate(body => { body.scrollTop = 0 })
  await screen.getByRole('button', { name: new RegExp(`￥6.00\\s*SRD${orders[0]}$`) }).waitFor()
  expect(await store.ask<OtherIncome>('GET', `/otherincomegetbyorderid/${orders[0]}`))
    .toMatchObject({ Pay: 6, BillPic: expect.stringMatching(/^uploadfile/) })
})

test('accounts that begin alike can be told apart where money is booked', async () => {
  for (const number of ['1234', '5678']) await add(`中国建设银行乌鲁木齐分行${number}`)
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

test('staff see neither what lies in the accounts nor what moved', async () => {
  const clerk = store.signIn(store.employ('小李', 3))
  for (const address of ['account', 'flow?id=1&name=x']) {
    const phone = await store.phone(`${pages}/${address}`, { ...clerk, isMaster: false, roleStr: '16' })
    await phone.locator(top).getByText('没有相关权限').waitFor()
  }
})
