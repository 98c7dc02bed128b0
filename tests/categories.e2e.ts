import { expect, test } from 'vitest'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

test('a category moves together with its subcategories, but not below itself, and can\'t be deleted while it has products', async () => {
  const addCategory = (ProductTypeName: string, ParentID = 0) => store.callApi<number>('POST', '/producttype', { ProductTypeName, ParentID })
  const drinks = await addCategory('饮料')
  const wine = await addCategory('酒', drinks)
  const beer = await addCategory('啤酒', wine)
  await store.addGoods({ ProductName: '青岛啤酒', ProductTypeID: beer })

  const page = await store.openPage('/pages/goods/select/selectType?isSetting=1')
  const screen = page.locator(topPage)
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).and(page.locator(':visible')).first().tap()

  await tap('添加')
  await screen.getByRole('textbox', { name: '名称' }).fill('食品')
  await tap('保存')
  await tap('编辑')
  await tap('更多 饮料')
  await tap('编辑 酒')
  await screen.getByRole('button', { name: /^上级分类/ }).tap()
  const parents = page.getByRole('dialog', { name: '上级分类' })
  await parents.getByRole('button', { name: '更多 饮料' }).tap()
  await parents.getByRole('button', { name: '酒', exact: true }).tap()
  await expectNotice(page, '不能选择类别自身')
  await parents.getByRole('button', { name: '更多 酒' }).tap()
  await parents.getByRole('button', { name: '啤酒', exact: true }).tap()
  await expectNotice(page, '不能选择类别的子类别')
  await parents.getByRole('button', { name: '食品', exact: true }).tap()
  await tap('保存')
  await expectNotice(page, '修改成功')

  await tap('更多 食品')
  await tap('更多 酒')
  await tap('删除 啤酒')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await expectNotice(page, '已发生业务数据')
  await tap('删除 饮料')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await expectNotice(page, '删除成功')

  const food = site.db.get<{ id: number }>(`select ProductTypeID id from producttype where ProductTypeName = '食品'`)?.id
  expect(site.db.all('select ProductTypeName name, Path from producttype order by ProductTypeID'))
    .toEqual([{ name: '酒', Path: `,${food},` }, { name: '啤酒', Path: `,${food},${wine},` }, { name: '食品', Path: '' }])
})
