/*
 * Checks the template routes through the API, from saving and reading to versions, deletion and
 * rights. All tests share one store and depend on what earlier ones leave behind: the list test
 * expects no sales templates and exactly three reservations, so the tests before it delete theirs.
 * Products that a template contains are also used to check that they can't be deleted.
 */
import { expect, test } from 'vitest'
import type { DocumentTemplate, OfferTemplate, ReserveTemplate, SalesTemplate, TemplateHeader } from '#model/template.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, goods, service, addEmployee } = await startFilledTestStore()
/**
 * A `Start` or `End` of 0 sets no limit, as the route adds these conditions only for values above
 * 0. The large page holds everything unless a test asks for a smaller one.
 */
const query = { ModelName: '', Start: 0, End: 0, PageSize: 999, Page: 1 }

test('a sales template stores products and fees, and shows the latest prices', async () => {
  // The schema doesn't know `Price` and drops it, so a price of 0 here can't show up in the
  // template.
  const line = (ProductID: number, Count: number) => ({ ID: 0, ProductID, Count, Price: 0, Desc: '加急' })
  // One fee is sent as text and has to come back as the number 5.5. Fees that aren't sent, such as
  // `ExpendFreightCost`, come back as 0.
  const fees = { IncomeFreightCost: 10, IncomePackCost: '5.5', IncomeDesc: '送到门口', ExpendInstallCost: 3 }
  const save = (SalesModel: object, SalesModelProductList: object[]) =>
    api<number>('POST', '/model/sales', { SalesModel, SalesIncomeExpendModel: fees, SalesModelProductList })
  // A name of blanks is empty once trimmed, so it is refused.
  expect(await save({ ModelName: ' ' }, [line(goods, 3)])).toMatchObject({ ret: -1, Msg: '请输入模板名称' })
  const { ret, Data: ID = 0 } = await save({ ID: 0, ModelName: '早市' }, [line(goods, 3), line(service, 1)])
  expect(ret).toBe(201)

  // The price rises from 10 to 12 after the template was saved. Reading 12 below proves that the
  // template holds no price of its own.
  await api('PUT', '/product', { ProductID: goods, ProductName: '茶杯', RetailPrice: 12, Before: { RetailPrice: 10 } })
  const read = async () => (await api<SalesTemplate>('GET', `/model/sales/info/${ID}`)).Data
  const first = await read()
  expect(first).toMatchObject({
    SalesModel: { ID, ModelName: '早市' },
    SalesIncomeExpendModel: { IncomeFreightCost: 10, IncomePackCost: 5.5, IncomeDesc: '送到门口', ExpendInstallCost: 3, ExpendFreightCost: 0 },
    SalesModelProductList: [
      { ProductID: goods, Count: 3, RetailPrice: 12, Amount: 100, Desc: '加急' },
      { ProductID: service, Count: 1, RetailPrice: 20 },
    ],
  })

  // Saving the template again replaces its lines, but a line that was there before keeps its id.
  const [kept] = first?.SalesModelProductList ?? []
  // The first line is sent back as it was read, with its ID, and its quantity goes from 3 to 5.
  // The second has no ID and gets a new one.
  await save({ ID, ModelName: '早市大单' }, [{ ...kept, Count: 5 }, { ...line(service, 2), ID: undefined }])
  expect(await read()).toMatchObject({
    SalesModel: { ModelName: '早市大单' },
    SalesModelProductList: [{ ID: kept?.ID, Count: 5 }, { ProductID: service, Count: 2 }],
  })

  // A phone that still shows the first version has to load the new one before it can save.
  expect((await save({ ID, ModelName: '早市', Version: first?.SalesModel.Version }, [line(goods, 3)])).ret).toBe(-409)
  // `Amount` tells what keeps the product from being deleted: -8 for a sales template, and in the
  // tests below -7 for a quotation and -13 for a reservation.
  expect(await api('DELETE', `/product/${goods}`)).toMatchObject({ ret: 205, Amount: -8 })

  expect((await api('DELETE', `/model/sales/${ID}`)).ret).toBe(200)
  expect((await api('GET', `/model/sales/info/${ID}`)).ret).toBe(-1)
})

test('saving a quotation template replaces all its lines, whatever ids the app sends for them', async () => {
  const line = (ProductID: number, Offer: string) => ({ ProductID, ProductName: '茶杯', Offer, RetailPrice: Offer, Desc: '含税', Unit: 1 })
  // Puts the template's ID into each line, as the app does. If the server took it for a line's ID,
  // template 1 could pass it on to a line that happened to be number 1.
  const save = (method: 'POST' | 'PUT', ID: number, OfferModelProductList: object[]) =>
    api<number>(method, '/model/offer', {
      OfferModel: { ID, OfferModelID: ID, ModelName: '春季' },
      OfferModelProductList: OfferModelProductList.map(sent => ({ ...sent, ID })),
    })
  const { ret, Data: ID = 0 } = await save('POST', 0, [line(goods, '3.20'), line(service, '48.00')])
  expect(ret).toBe(201)
  const read = async () => (await api<OfferTemplate>('GET', `/model/offer/info/${ID}`)).Data?.OfferModelProductList
  const [first] = await read() ?? []
  // The price was sent as the text 3.20 and is read as a number.
  expect(first).toMatchObject({ ProductID: goods, ProductName: '茶杯', Offer: 3.2, Desc: '含税', UnitID: expect.any(Number) })
  expect(await api('DELETE', `/product/${goods}`)).toMatchObject({ ret: 205, Amount: -7 })

  // A phone deletes lines before it saves the others, and may send the deletion twice.
  const takeOut = async () => (await api('DELETE', `/model/offer/product/${ID}/${first?.ID}`)).ret
  expect([await takeOut(), await takeOut()]).toEqual([200, 200])
  expect((await save('PUT', ID, [line(service, '50')])).ret).toBe(201)
  expect(await read()).toMatchObject([{ ProductID: service, Offer: 50 }])
  // No product has the ID 999. The message names the product by the `ProductName` that was sent,
  // as there is no record to read it from.
  expect(await save('PUT', ID, [line(999, '1')])).toMatchObject({ ret: -1, Msg: '货品“茶杯”不存在或已被删除' })
  // POST with an existing ID changes that template too, and an empty list is allowed for
  // quotations only.
  expect([(await save('POST', ID, [])).ret, await read()]).toEqual([201, []])
  await api('DELETE', `/model/offer/${ID}`)
})

test('a template\'s line keeps four decimals of its quantity, and the size entered for it', async () => {
  const read = async (ID = 0) => (await api<ReserveTemplate>('GET', `/model/order/info/${ID}`)).Data?.OrderModelProductList
  const { Data: ID } = await api<number>('POST', '/model/order', {
    OrderModel: { ModelName: '散装' },
    OrderModelProductList: [{ ProductID: goods, Count: 1.2346, Spec: '大杯' }, { ProductID: service, Count: 1, Spec: '' }],
  })
  // The service gets its size after the template was saved. Its line shows the new size, while the
  // other line keeps the one entered for it.
  await api('PUT', '/product', { ProductID: service, Spec: '上门', Before: { Spec: '' } })
  expect(await read(ID)).toMatchObject([{ Count: 1.2346, Spec: '大杯' }, { Spec: '上门' }])
  // -13 leads the user to templates of reservations, which contain the product.
  expect(await api('DELETE', `/product/${service}`)).toMatchObject({ ret: 205, Amount: -13 })
  // Leaves no reservation behind, because the next test counts them.
  expect((await api('DELETE', `/model/order/${ID}`)).ret).toBe(200)
})

test('each kind of template has a list of its own, with the newest first', async () => {
  const save = (ModelName: string) =>
    api('POST', '/model/order', { OrderModel: { ModelName }, OrderModelProductList: [{ ProductID: goods, Count: 1 }] })
  for (const name of ['一月', '二月', '三月']) expect((await save(name)).ret).toBe(201)
  const names = async (path: string, asked: object) =>
    (await api<TemplateHeader[]>('POST', path, { ...query, ...asked })).Data?.map(({ ModelName }) => ModelName)
  expect(await names('/model/order/list', {})).toEqual(['三月', '二月', '一月'])
  // With two on a page, the first page holds the third and second template, so the second page has
  // only the oldest.
  expect(await names('/model/order/list', { PageSize: 2, Page: 2 })).toEqual(['一月'])
  expect(await names('/model/order/list', { ModelName: '二' })).toEqual(['二月'])
  // Stays empty although three reservations exist, since each kind has its own table.
  expect(await names('/model/sales/list', {})).toEqual([])
})

test('a form template is returned without costs, and only to people with the right to its document', async () => {
  // The quotation marks inside the remark check that the form survives being JSON within JSON.
  // `UnitCost` is the value that has to disappear.
  const TemplateValue = JSON.stringify({ Remarks: '每月"房租"', items: [{ ProductID: goods, price: 10, UnitCost: 4 }] })
  const save = (type: string, change = {}) =>
    api('POST', `/template/${type}`, { TemplateName: '月初', TemplateValue, TemplateType: type, ...change })
  for (const type of ['SalesReturnOrder', 'OtherExpenditure']) expect((await save(type)).ret).toBe(201)
  // Text that isn't JSON is refused as a malformed request with -400, whereas an unknown type of
  // document gets -1.
  expect((await save('SalesReturnOrder', { TemplateValue: '{broken' })).ret).toBe(-400)
  expect((await save('Salary')).ret).toBe(-1)

  const list = (as: typeof api, type: string) => as<DocumentTemplate[]>('POST', `/template/${type}/list`, { PageSize: 20, Page: 1 })
  // Even the owner gets a cost of 0, because costs are removed on saving and not for each reader.
  // The rest of the text must stay the same to the letter.
  expect(await list(api, 'OtherExpenditure')).toMatchObject({
    ret: 200, Amount: 1,
    Data: [{ TemplateName: '月初', TemplateValue: TemplateValue.replace('"UnitCost":4', '"UnitCost":0') }],
  })

  // This employee may take sales returns but not record other expenses, so only one of the two
  // lists opens.
  const { api: own } = addEmployee(4)
  expect((await list(own, 'OtherExpenditure')).ret).toBe(-403)
  expect(JSON.parse((await list(own, 'SalesReturnOrder')).Data?.[0]?.TemplateValue ?? ''))
    .toMatchObject({ items: [{ price: 10, UnitCost: 0 }] })
})
