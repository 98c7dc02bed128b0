import { expect, test } from 'vitest'
import type { ExpensesInvoice, ExpensesInvoiceType } from '#model/claim.ts'
import type { SettleAccount } from '#model/finance.ts'
import { picturePaths } from '#server/data/picturePaths.ts'
import { languageMap as uyghur } from '#src/static/lang/zh_UEY.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const open = async (address: string, person = store.owner) => {
  const form = phoneActions(await store.openPage(address, person))
  return {
    ...form,
    choose: async (row: RegExp, choice: string) => {
      await form.tap(row)
      await form.page.getByRole('option', { name: choice }).tap()
    },
  }
}

const newClaimPage = '/pages/index/billing/myExpenses/myExpenses'
const fetchClaims = () => store.callApi<ExpensesInvoice[]>('POST', '/expenses/invoice/pagelist', { Page: 1, PageSize: 999 })
const claimUrl = (name: string, claim?: ExpensesInvoice) =>
  `/pages/detail/baoxiao/${name}/${name}?info=${encodeURIComponent(JSON.stringify(claim))}`

/** What the store still has to pay for claims, what it has paid for them, and the balance of its first account. */
const fetchTotals = async () => {
  const all = await fetchClaims()
  const sumOfStatus = (status: number) => all.filter(({ Status }) => Status === status).reduce((total, { Price }) => total + Price, 0)
  return [sumOfStatus(2), sumOfStatus(1), (await store.callApi<SettleAccount[]>('GET', '/settleaccounts'))[0]?.Balance]
}

test('an expense claim is saved only once despite a double tap, and marking it as paid or unpaid changes the cash balance', async () => {
  const form = await open(newClaimPage)
  const { page, screen } = form
  // The pictures upload slowly, and the first request to save the claim fails.
  const { promise: uploadsReleased, resolve: releaseUploads } = Promise.withResolvers<void>()
  await page.route('**/upload/file/**', async route => {
    await uploadsReleased
    await route.continue()
  })
  const attach = async (count: number) => {
    const chooser = page.waitForEvent('filechooser')
    await form.tap('添加图片')
    await (await chooser).setFiles({ name: 'bill.png', mimeType: 'image/png', buffer: await page.screenshot() })
    await expect.poll(() => screen.getByRole('button', { name: '查看图片' }).count()).toBe(count)
  }
  await form.field('报销金额').fill('48.50')
  await attach(1)
  await attach(2)
  await form.field('备注').fill('停车费 & 过路费 #1')
  await page.route('**/expenses/invoice//*', route => route.abort(), { times: 1 })
  await form.tap('保存')
  releaseUploads()
  await expectNotice(page, '网络异常')
  expect([await form.field('报销金额').inputValue(), await screen.getByRole('button', { name: '查看图片' }).count(), await fetchClaims()])
    .toEqual(['48.50', 2, []])
  await screen.getByRole('button', { name: '保存' }).dblclick()
  await expectNotice(page, '保存成功')
  expect(await form.field('备注').inputValue()).toBe('')
  await screen.getByRole('button', { name: '停车费 & 过路费 #1' }).waitFor()
  const [claim, ...others] = await fetchClaims()
  expect([claim?.Files.split(';').length, others, await fetchTotals()]).toEqual([2, [], [48.5, 0, 0]])

  const changeStatus = async (status: string) => {
    const view = await open(claimUrl('weibaoxiao', claim))
    await view.choose(/^报销状态/, status)
    await view.tap('保存')
    await expectNotice(view.page, '保存成功')
  }
  // The claim is paid from the store's default account, unless another one is chosen.
  await changeStatus('已报销(现金)')
  expect(await fetchTotals()).toEqual([0, 48.5, -48.5])
  await changeStatus('未报销')
  expect(await fetchTotals()).toEqual([48.5, 0, 0])

  const view = await open(claimUrl('weibaoxiao', claim))
  await view.screen.getByRole('button', { name: '查看图片' }).nth(1).waitFor()
  // This button deletes the second picture, not the first one.
  await view.screen.locator('.picture').nth(1).getByRole('button', { name: '删除' }).tap()
  await view.tap('保存')
  await expectNotice(view.page, '保存成功')
  await expect.poll(async () => (await fetchClaims())[0]?.Files).toBe(claim?.Files.split(';')[0])
})

test('if the server has lost a picture of an expense claim, the form removes it and can be saved', async () => {
  const { page, screen, field, tap } = await open(newClaimPage)
  await field('报销金额').fill('5')
  const chooser = page.waitForEvent('filechooser')
  await tap('添加图片')
  await (await chooser).setFiles({ name: 'bill.png', mimeType: 'image/png', buffer: await page.screenshot() })
  const Msg = '上次添加的图片没有保留下来，请重新添加'
  await page.route(
    '**/expenses/invoice//*',
    call => call.fulfill({ json: { ret: -1, Msg, LostPictures: picturePaths(call.request().postData() ?? '') } }),
    { times: 1 },
  )
  await tap('保存')
  await expectNotice(page, Msg)
  await expect.poll(() => screen.getByRole('button', { name: '查看图片' }).count()).toBe(0)
  await tap('保存')
  await expectNotice(page, '保存成功')
})

test('an expense claim paid in cash needs no account of the payee, in Uyghur too; a file that isn\'t a picture is refused', async () => {
  const { 账户类型: kind = '', 现金: cash = '', 收款账户: payee = '' } = uyghur
  const form = phoneActions(await store.openPage(newClaimPage, { ...store.owner, Language: 'zh_UEY' }))
  await form.tap(kind)
  await form.page.getByRole('option', { name: cash }).tap()
  await expect.poll(() => form.field(payee).isDisabled()).toBe(true)

  const { page, ...chinese } = await open(newClaimPage)
  const chooser = page.waitForEvent('filechooser')
  await chinese.tap('添加图片')
  await (await chooser).setFiles({ name: 'bill.png', mimeType: 'image/png', buffer: Buffer.from('no picture') })
  await expectNotice(page, '请选择图片文件')
  expect(await chinese.screen.getByRole('button', { name: '查看图片' }).count()).toBe(0)
})

test('an expense claim that a colleague has just changed isn\'t overwritten: it is reloaded, and the user\'s own changes can be filled in', async () => {
  const ID = await store.callApi<number>('POST', '/expenses/invoice', { ExpensesInvoiceTypeID: 1, ClerkID: store.owner.userId, Price: 20 })
  const claim = (await fetchClaims()).find(each => each.ID === ID)
  const [first, second] = [await open(claimUrl('weibaoxiao', claim)), await open(claimUrl('weibaoxiao', claim))]
  await second.choose(/^账户类型/, '微信')
  await second.field('收款账户').fill('6222')
  await first.field('报销金额').fill('25')
  await first.tap('保存')
  await expectNotice(first.page, '保存成功')
  await second.tap('保存')
  await expectNotice(second.page, '单据刚被其他人修改过')
  await second.tap('保存')
  await expectNotice(second.page, '您的修改还没有保存')
  await second.tap('填入我的修改')
  await second.tap('保存')
  await expectNotice(second.page, '保存成功')
  expect((await fetchClaims()).find(each => each.ID === ID)).toMatchObject({ Price: 25, PayeeAccount: '6222' })
})

test('a storekeeper can add an expense type and claim for it, but can\'t mark the claim as paid or delete a type that is in use', async () => {
  const storekeeperID = store.addEmployee('老周', 5)
  const { page, screen, ...form } = await open(newClaimPage, store.signIn(storekeeperID))
  await screen.getByRole('button', { name: /^报销员工 老周/ }).waitFor()
  await form.field('报销金额').fill('9')
  await form.tap('更多')
  await form.tap('添加')
  await form.field('请输入项目名称').fill('清洁用品费')
  await form.tap('保存')
  await form.tap('清洁用品费')
  await screen.getByRole('radio', { name: '已报销' }).check()
  await form.tap('保存')
  await expectNotice(page, '没有相关权限')
  await screen.getByRole('radio', { name: '未报销' }).check()
  expect(await screen.locator('.choices button').first().innerText()).toBe('清洁用品费')
  await form.tap('保存')
  await expectNotice(page, '保存成功')
  expect((await fetchClaims())[0]).toMatchObject({ ExpensesInvoiceTypeName: '清洁用品费', ClerkUserName: '老周', Price: 9 })

  const deleteType = async (type: string) => {
    await form.tap(type)
    await page.getByRole('option', { name: '删除' }).tap()
    await form.confirm()
  }
  await form.tap('更多')
  await form.tap('编辑')
  await deleteType('交通费')
  await deleteType('清洁用品费')
  await expectNotice(page, '报销单据项中存在此项')

  const view = await open(claimUrl('yibaoxiao', (await fetchClaims())[0]), store.signIn(storekeeperID))
  await view.tap('删除')
  await view.confirm()
  await expectNotice(view.page, '删除成功')
  await deleteType('清洁用品费')
  await expectNotice(page, '删除成功')
  expect((await store.callApi<ExpensesInvoiceType[]>('GET', '/expenses/invoice/type/list')).map(({ Name }) => Name)).not.toContain('清洁用品费')
})
