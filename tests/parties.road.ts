import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import { rightsOf } from '#server/roles.ts'
import { hears, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)

const open = async (...way: Parameters<typeof store.phone>) => {
  const page = await store.phone(...way)
  const screen = page.locator(top)
  return {
    page,
    screen,
    tap: (name: string) => screen.getByRole('button', { name, exact: true }).tap(),
    field: (label: string) => screen.locator('label', { hasText: new RegExp(`^${label}`) }).locator('input, textarea'),
    sees: (text: string) => screen.getByText(text).first().waitFor(),
    /** The parties in a list, from the top. */
    names: () => screen.locator('.entry').allInnerTexts().then(rows => rows.map(row => row.split('\n')[0])),
  }
}

test('suppliers come page by page, and a page that got lost comes with the next scroll', async () => {
  for (let debt = 1; debt <= 45; debt++) await store.ask('POST', '/supplier', { SupplierName: `供应商${debt}`, Payables: debt })
  const { page, screen, sees } = await open('/pages/index/supplier/supplier')
  await sees('供应商45')

  const asked: number[] = []
  await page.route('**/suppliers/page/**', route => {
    const { Page } = route.request().postDataJSON() as { Page: number }
    asked.push(Page)
    return Page === 3 && asked.filter(number => number === 3).length === 1 ? route.abort() : route.continue()
  })
  const seen = new Map<number, string>()
  let isMoving = true
  while (isMoving || !await screen.getByText('没有更多了').count()) {
    const rows = await screen.locator('.entry').evaluateAll(entries => entries.map(entry => [Number(entry.getAttribute('data-index')), entry.querySelector('.name')?.textContent.trim() ?? ''] as const))
    for (const [place, name] of rows) seen.set(place, name)
    isMoving = await screen.locator('.page-body').evaluate(body => {
      const before = body.scrollTop
      body.scrollBy(0, 400)
      return body.scrollTop > before
    })
  }
  expect(asked).toEqual([2, 3, 3])
  expect([...seen].sort(([a], [b]) => a - b)).toEqual(Array.from({ length: 45 }, (_, place) => [place, `供应商${45 - place}`]))
})

test('a seller finds his own customers only; who owes nothing is left out on demand', async () => {
  const seller = store.signIn(store.employ('小李', 4))
  const add = (Name: string, Receivables: number, OperatorID = seller.userId) => store.ask<number>('POST', '/customer', { Name, Receivables, OperatorID })
  await add('张记小卖部', 20)
  await add('李记饭店', 0)
  await add('王记五金', 50, store.owner.userId)

  const hand = { ...seller, isMaster: false, roleStr: rightsOf(4).join() }
  const picker = await open('/pages/index/billing/selectGuest/selectGuest', hand)
  await picker.sees('张记小卖部')
  expect(await picker.screen.getByText('王记五金').count()).toBe(0)

  const { sees, names, tap, page, screen } = await open('/pages/index/guest/guest', hand)
  await sees('李记饭店')
  expect(await names()).toEqual(['张记小卖部', '李记饭店'])
  await tap('客户设置')
  await screen.getByRole('switch').check()
  await page.goBack()
  await screen.getByText('李记饭店').waitFor({ state: 'detached' })
  expect(await names()).toEqual(['张记小卖部'])
})

test('what two people change in the same customer is there for both', async () => {
  const id = await store.ask<number>('POST', '/customer', { Name: '陈小姐', Address: '老街1号', Mobile: '13900000001' })
  await store.ask('POST', '/customer/customerlabelpost', { LabelName: '月结' })
  const [one, other] = [await open(`/pages/index/guest/crud/detail?CustomerID=${id}`), await open(`/pages/index/guest/crud/detail?CustomerID=${id}`)]
  const save = async ({ page, tap }: typeof one) => {
    await tap('保存')
    await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
    await hears(page, '编辑客户成功')
  }
  for (const { tap } of [one, other]) await tap('编辑')
  await one.field('送货地址').fill('新街2号')
  await other.field('手机').fill('13900000002')
  await other.screen.getByRole('button', { name: /^标签/ }).tap()
  await other.tap('月结')
  await other.tap('确认')
  await save(one)
  await save(other)
  expect(await store.ask<Customer>('GET', `/customer/${id}`)).toMatchObject({ Address: '新街2号', Mobile: '13900000002', LabelID: '1' })
  expect(await other.field('送货地址').inputValue()).toBe('新街2号')
})
