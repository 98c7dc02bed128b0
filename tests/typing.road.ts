import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import { hears, press, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)

/** A page with what most forms have. */
const open = async (route: string) => {
  const page = await store.phone(route)
  const screen = page.locator(top)
  return {
    page,
    field: (name: string) => screen.getByRole('textbox', { name }),
    tap: (name: string) => press(screen.getByRole('button', { name, exact: true }).last()),
  }
}

test('numbers that were copied come out whole, and a name that is too long is refused where it stands', async () => {
  for (const [route, name] of [['/pages/index/guest/crud/add', '客户名称'], ['/pages/index/supplier/crud/add', '供应商名称']] as const) {
    const { page, field, tap } = await open(route)
    for (const copied of ['138 0013 8000', '138-0013-8000', '+86 13800138000', '\u202d13800138000\u202c']) {
      await field('手机').fill(copied)
      expect(await field('手机').inputValue()).toBe('13800138000')
    }
    const typed = '安庆'.repeat(12)
    await field(name).pressSequentially(typed)
    await field('备注').focus()
    await tap('保存')
    await hears(page, '内容太长，最多20个字')
    expect(await field(name).inputValue()).toBe(typed)
    expect(await field(name).evaluate(input => input === document.activeElement)).toBe(true)
    await field(name).fill('安庆'.repeat(10))
    await tap('保存')
    await hears(page, '添加成功')
  }
  expect(await store.ask<Customer>('GET', '/customer/3')).toMatchObject({ Name: '安庆'.repeat(10), Code: 'AQ'.repeat(10), Mobile: '13800138000' })
}, 90_000)

test('a remark shows all of its lines', async () => {
  const { field } = await open('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  await field('备注').fill('周二送货\n'.repeat(12))
  await expect.poll(() => field('备注').evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBe(0)
})

test('a key that makes no figure leaves the figure, and what was marked in it, as it was', async () => {
  const { page, field } = await open('/pages/goods/crud/add')
  await field('零售价').fill('199')
  await field('批发价').focus()
  await field('零售价').focus()
  await page.keyboard.type('-50')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('-2')
  expect(await field('零售价').inputValue()).toBe('520')
})

test('a member with a number from before the rules gets another role, and a number that is taken says so', async () => {
  const UserID = store.employ('阿明', 4)
  road.db.update('user', { Mobile: '888888', Maker: store.owner.userId }, { UserID })
  const { page } = await open('/pages/personal/pages/personal/userManage/userManage')
  const sheet = page.getByRole('dialog', { name: '编辑员工' })
  await page.locator(top).getByRole('button', { name: '阿明', exact: true }).tap()
  await sheet.getByRole('textbox', { name: '手机号码' }).fill('13800000001')
  await sheet.getByRole('button', { name: '保存' }).tap()
  await hears(page, '该号码已经注册过')
  await sheet.getByRole('textbox', { name: '手机号码' }).fill('888888')
  await sheet.getByRole('button', { name: /^员工权限/ }).tap()
  await page.getByRole('option', { name: '财务', exact: true }).tap()
  await sheet.getByRole('button', { name: '保存' }).tap()
  await hears(page, '保存成功')
  expect(road.db.get('select Mobile from user where UserID = ?', UserID)).toEqual({ Mobile: '888888' })
}, 60_000)
