/*
 * Checks the prices quoted to customers, from entering them and filling them in from templates to
 * sales that use them and salespeople who may only look. Pages are opened with `open`, which adds
 * steps for quotes to the general phone actions, while `fetchQuotes` and the database show what
 * the server has really saved. The tests share one store, in which goods and customers pile up, so
 * their names must stay distinct.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { CustomerOffer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import { phoneActions } from './phoneActions.ts'
import { goBackOnNotice, expectNotice, loseNextReply, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const pages = '/pages/personal/pages/personal'

const quoteActions = (page: Page) => {
  const actions = phoneActions(page)
  return {
    ...actions,
    // Stands after the spread and so replaces any general action of this name. It compares the end
    // of the route, so the last part, such as `detail`, is enough.
    expectPage: (route: string) => page.locator(`${topPage}[data-route$="/${route}"]`).waitFor(),
    enterQuote: async (goods: string, price: string) => {
      // The name becomes part of a pattern without escaping, so it must not contain special
      // characters. It also matches longer names with the same beginning.
      await actions.tap(new RegExp(`^${goods}`))
      await page.getByRole('dialog').getByRole('textbox', { name: '报价' }).fill(price)
      await actions.answerDialog('保存')
      // `price` has to be written the way the row shows it, with two decimals: "3.20", not "3.2".
      await actions.row(goods).getByText(`￥${price}`).waitFor()
      // A dialog that is still closing could be mistaken for the next one, so wait until it is
      // gone.
      await page.getByRole('dialog').waitFor({ state: 'detached' })
    },
  }
}
/**
 * Takes the parameters of `openPage` after the address, so the two signatures can't drift apart.
 */
const open = async (address: string, ...person: Parameters<typeof store.openPage> extends [string, ...infer Rest] ? Rest : never) =>
  quoteActions(await store.openPage(address, ...person))

const addGoods = (ProductName: string, RetailPrice = 9) => store.addGoods({ ProductName, RetailPrice, InitialStock: 100, Amount: 100 })
const addCustomer = (Name: string, OperatorID = 0) => store.callApi<number>('POST', '/customer', { Name, OperatorID })
/**
 * Turns the list into an object from product name to price. Two goods with the same name would
 * leave one entry, the later one.
 */
const fetchQuotes = async (customerID: number) => Object.fromEntries(
  (await store.callApi<CustomerOffer[]>('GET', `/customer/offersgetbycustomerid/${customerID}`))
    .map(({ ProductName, WholesalePrice }) => [ProductName, WholesalePrice]),
)

test('a customer\'s quotes can be filled in from a template, and change when a sale uses another price', async () => {
  await store.addGoods({ ProductName: '可乐', Spec: '330ml', RetailPrice: 3.5, InitialStock: 100, Amount: 100 })
  await addGoods('茶', 60)
  const customerID = await addCustomer('张记小吃')
  const { page, screen, tap, enterQuote, answerDialog, expectText, expectPage } = await open(`${pages}/templateManage/CustomerOffer/CustomerOffer`)
  await tap('添加报价模板')
  await enterQuote('可乐', '3.20')
  await enterQuote('茶', '48.00')
  await tap('保存')
  await screen.getByRole('textbox', { name: '模板名称' }).fill('老客户价')
  await tap('保存')
  // Press "back" just as the page closes itself. This must still lead to the list of templates, not to the selected products.
  await goBackOnNotice(page, '保存模板成功')
  await answerDialog('保存')
  await tap(/^老客户价/)
  await tap('使用模板')
  // The second half of the test relies on this tracking of prices: a sale for 3 then replaces the
  // quote of 3.20.
  await screen.getByRole('switch', { name: '启用开单价格跟踪' }).tap()
  await tap('张记小吃')
  await tap('新增')
  await expectText('￥48.00')
  await tap('保存')
  await answerDialog('保存')
  await expectNotice(page, '保存成功')
  await tap(/^可乐.*￥3.20/)
  await expectPage('detail')
  await expectText('可乐 330ml')

  // Opens a second page and leaves the first one as it is, until it is reloaded below to show what
  // the sale changed.
  const sale = await open('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  await sale.tap(/^客户/)
  await sale.screen.locator('.entry', { hasText: '张记小吃' }).getByRole('button').tap()
  await sale.tap('选择货品')
  for (const goods of ['可乐', '茶']) await sale.row(goods).getByRole('button', { name: '增加' }).tap()
  await sale.tap('选好了')
  // The quotes add up to 3.20 + 48.00 = 51.20, whereas the retail prices would give 63.50.
  await sale.expectText('总计金额￥51.20')
  await sale.tap(/^可乐/)
  await sale.page.getByRole('dialog', { name: '可乐' }).getByRole('textbox', { name: '单价' }).first().fill('3')
  await sale.answerDialog('保存')
  await sale.tap('确认保存')
  await expectNotice(sale.page, '保存单据成功')
  // Only the price that was changed in the sale becomes a new quote. The tea keeps its 48.
  expect(await fetchQuotes(customerID)).toEqual({ 可乐: 3, 茶: 48 })

  await page.reload()
  await expectText('￥3.00')
  await expectText('￥3.20')
  // The history now holds both prices of the cola. Deleting the newer one makes 3.20 valid again,
  // and as the last one left, that can't be deleted.
  await tap(/￥3.00/)
  await answerDialog('删除')
  await expectNotice(page, '删除成功')
  await tap(/￥3.20/)
  await answerDialog('删除')
  await expectNotice(page, '报价详情至少保留一个')
  expect(await fetchQuotes(customerID)).toEqual({ 可乐: 3.2, 茶: 48 })
})

test('quotes for a customer are kept during searches and after a failed request, and are saved once', async () => {
  const goods: Product[] = []
  // Numbers with two digits keep one name from being the beginning of another: 货1 would also match
  // 货10.
  for (let number = 10; number < 60; number++) goods.push(await addGoods(`货${number}`))
  const customerID = await addCustomer('李记批发')
  // These are 货57, 货58 and 货59. The second one is removed on the page later, so two of them remain
  // in the result.
  const lastGoods = goods.slice(-3).map(({ ProductID, ProductName }) => ({ ProductID, ProductName, Offer: 5 }))
  const templateID = await store.callApi<number>('POST', '/model/offer', { OfferModel: { ModelName: '尾货' }, OfferModelProductList: lastGoods })
  const { page, screen, button, tap, enterQuote, answerDialog, expectText, expectPage } = await open(
    `${pages}/quotation/customerQuotation/customerQuotationTemplate?id=${customerID}&name=李记批发&templateID=${templateID}`,
  )
  await expectText('货59')
  await tap('添加货品')
  await enterQuote('货10', '1.10')
  for (const [name, price] of [['货11', '1.20'], ['货12', '1.30']] as const) {
    await screen.getByRole('searchbox').fill(name)
    // The first product disappears once the search has taken effect. Until then the row to tap
    // could still move.
    await button(/^货10/).waitFor({ state: 'detached' })
    await enterQuote(name, price)
  }
  await tap('保存')
  await expectPage('customerQuotationTemplate')
  await tap(/^删除 货58/)

  // Fails a single request, so the next try gets through.
  await page.route('**/customerofferpost/*', call => call.abort(), { times: 1 })
  await tap('保存')
  await answerDialog('保存')
  await expectNotice(page, '网络异常')
  await tap('保存')
  // Both clicks hit the confirmation, yet the log checked at the end may hold one entry only.
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).dblclick()
  await expectNotice(page, '保存成功')
  expect(await fetchQuotes(customerID)).toEqual({ 货10: 1.1, 货11: 1.2, 货12: 1.3, 货57: 5, 货59: 5 })
  expect(await store.callApi('GET', `/customer/offerlogs/${customerID}/${goods[0]?.ProductID}`)).toHaveLength(1)
})

test('a salesperson sees only the quotes of their own customers, and can\'t edit or delete them', async () => {
  const { ProductID } = await addGoods('饼干')
  const salespersonID = store.addEmployee('小李', 4)
  const ownCustomerID = await addCustomer('小李的客户', salespersonID)
  await addCustomer('别人的客户')
  // The later price of 7 is the current quote, and 8 remains in the history.
  for (const WholesalePrice of [8, 7]) await store.callApi('POST', '/customer/offer', { ProductID, TargetID: ownCustomerID, WholesalePrice })
  const { screen, tap, expectText } = await open(`${pages}/quotation/quotation`, { ...store.signIn(salespersonID), isMaster: false, roleStr: '16,26' })
  // Wait for the end of the list, or the names read next could be incomplete.
  await expectText('没有更多了')
  expect(await screen.locator('.entry').allInnerTexts()).toEqual(['小李的客户'])
  await tap('小李的客户')
  await expectText('￥7.00')
  expect(await screen.getByRole('button', { name: '编辑' }).count()).toBe(0)
  await tap(/^饼干/)
  await expectText('￥8.00')
  // The owner deletes a quote by tapping its price, as in the first test. Here the prices must not
  // be buttons.
  expect(await screen.getByRole('button', { name: /￥/ }).count()).toBe(0)
})

test('if the reply to a saved quote template gets lost, saving another template doesn\'t replace it', async () => {
  await addGoods('豆浆')
  const { page, tap, enterQuote, answerDialog, expectPage } = await open(
    `${pages}/quotation/customerQuotation/customerQuotationTemplate?id=${await addCustomer('早点摊')}&name=早点摊`,
  )
  await tap('添加货品')
  await enterQuote('豆浆', '2.00')
  await tap('保存')
  await expectPage('customerQuotationTemplate')
  const saveTemplateAs = async (name: string) => {
    await tap('存为模板')
    await page.getByRole('dialog').getByRole('textbox', { name: '模板名称' }).fill(name)
    await answerDialog('保存')
  }
  // The template still reaches the server, as the rows at the end show. Only the page doesn't
  // learn about it.
  await loseNextReply(page, '**/model/offer/*')
  await saveTemplateAs('早市价')
  await expectNotice(page, '网络异常')
  // Cancelling gives up the first template, so the next save is a new one and not another try.
  await answerDialog('取消')
  await saveTemplateAs('夜市价')
  await expectNotice(page, '保存成功')
  expect(site.db.all("select ModelName from offermodel where ModelName like '%市价'")).toEqual([{ ModelName: '早市价' }, { ModelName: '夜市价' }])
})
