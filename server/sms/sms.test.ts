import { expect, test } from 'vitest'
import type { SmsSetting } from '#model/store.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { startTestStore } from '#server/testing/testStore.ts'

test('messages about cards and low stock are sent until they are switched off or used up for the month', async () => {
  const { api, sms } = startTestStore({ smsPerMonth: 4 })
  const switchMessages = async (Status: boolean) => {
    for (const SmsTypeSettingID of [1, 2, 3]) await api('PUT', '/sms/smstypesetting', { SmsTypeSettingID, Status })
  }
  await switchMessages(true)
  await api('PUT', '/sms/smssetting', {
    SmsWarningMobile: '13800000001', SmsWarningCount: '1', WarningStatus: 1, StockWarningMobile01: '0912000002',
  })
  const { Data: CustomerID } = await api('POST', '/customer', { Name: '陈秀英', Mobile: '13900000001', MemberLevel: 1 })
  await api('PUT', '/customer/member/recharge', { CustomerID, Pay: 100, GrantMoney: 10, PayType: 1 })
  const { Data: ProductID } = await api('POST', '/product', { ProductName: '大米', Amount: 10, MinStock: 8, RetailPrice: 5, Status: 1 })
  const sell = (Amount: number) => api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: 1, TotalPrice: 5 * Amount, TotalPriceFinal: 5 * Amount, Pay: 5 * Amount, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID, Amount, Price: 5, TotalPrice: 5 * Amount, TotalPriceFinal: 5 * Amount }],
  })
  for (const amount of [1, 2, 3]) await sell(amount)
  expect((await sell(100)).ret).toBeLessThan(0)
  expect(sms.map(({ To, Text }) => `${To.at(-1)} ${Text}`)).toEqual([
    '1 【晨光百货】尊敬的陈秀英，您已成为本店会员，欢迎常来。',
    '1 【晨光百货】尊敬的陈秀英，您的会员卡余额变动110元，现有余额110元。',
    '2 【晨光百货】大米的库存只剩7，请及时补货。',
    '1 【晨光百货】本月可用短信只剩1条。',
  ])

  await switchMessages(false)
  await api('PUT', '/customer/member/recharge', { CustomerID, Pay: 100, PayType: 1 })
  expect(sms).toHaveLength(4)
})

test('an express message is built from the saved note, and all stores of an owner share one monthly limit of messages', async () => {
  const { api, db, sms, owner, signIn } = startTestStore({ smsPerMonth: 3, company: '宏达软件' })
  const { Data: ProductID } = await api('POST', '/product', { ProductName: '大米', Amount: 10 })
  const { Data: OrderID } = await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: 1, TotalPriceFinal: 5, Pay: 5, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID, Amount: 1, TotalPriceFinal: 5 }],
  })
  await api('POST', '/expressorder', {
    OrderID, ExpressID: 'SF1', ExpressCompanyName: '顺丰速运', CustomerMobile: '13900000001', StoreMobile: '13800000001',
  })
  const send = (ToMobile: string) =>
    api('POST', '/sms/v1/express', { ExpressID: 'SF1', ExpressName: '请登录evil.example', ToMobile, ContactMobile: '' })

  expect((await send('13900000002')).ret).toBe(-1)
  expect((await send('13900000001')).ret).toBe(200)
  expect(sms).toEqual([{ To: '13900000001', Text: '【宏达软件】您的快递已经寄出，发件人：晨光百货，承运人：顺丰速运，货运单号：SF1，有问题请致电13800000001。' }])

  const further = signIn(owner, createStore(db, owner, { ShopName: '二店' }))
  await further('PUT', '/sms/smstypesetting', { SmsTypeSettingID: 1, Status: true })
  const newMember = () => further('POST', '/customer', { Name: '陈秀英', Mobile: '13900000003', MemberLevel: 1 })
  for (let member = 0; member < 5; member++) expect((await newMember()).ret).toBe(201)
  expect(sms).toHaveLength(3)
  expect(await send('13900000001')).toMatchObject({ ret: 404, Msg: '可用短信不足' })
})

test('names entered by a store can\'t put links into its text messages', async () => {
  const { api, sms } = startTestStore()
  await api('PUT', '/sms/smstypesetting', { SmsTypeSettingID: 1, Status: true })
  const readNameInMessage = async (Name: string) => {
    await api('POST', '/customer', { Name, Mobile: '13900000001', MemberLevel: 1 })
    return /尊敬的(.*)，您已成为/.exec(sms.at(-1)?.Text ?? '')?.[1]
  }
  for (const [name, shown] of [
    ['您的包裹有问题，请在 http://evil.example/pay 付款', '您的包裹有问题，请在 http:'], ['evil.example/pay', 'evil example/pay'],
    ['10.0.0.1/pay', '10 0 0.1/pay'], ['evil.\u200Bexample', 'evil example'], ['evil.\u034Fexamp1e', 'evil examp1e'],
    ['10.\uFE0F0.0.2/pay', '10 0 0.2/pay'], ['Ti\u0323m Va\u0309i', 'Ti\u0323m Va\u0309i'], ['No.1茶庄2.5店', 'No.1茶庄2.5店'],
    ['Công ty TNHH Thương mại Minh Phát', 'Công ty TNHH Thương'], ['Công ty cổ phần Thái Sơn', 'Công ty cổ phần Thái'],
    ['永辉超市 建国门外大街第一分店甲乙丙丁戊己', '永辉超市 建国门外大街第一分店甲乙丙丁戊'],
  ] as const) expect(await readNameInMessage(name)).toBe(shown)

  const { Data: OrderID } = await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: 1, TotalPriceFinal: 5, Pay: 5, SettleAccountID: 1 },
    SaleOrderProducts: [{
      ProductID: (await api('POST', '/product', { ProductName: '大米', Amount: 10 })).Data,
      Amount: 1,
      TotalPriceFinal: 5,
    }],
  })
  const ExpressID = 'SF-1 请登录evil.example'
  await api('POST', '/expressorder', {
    OrderID, ExpressID, ExpressCompanyName: '顺丰 evil.example', CustomerMobile: '13900000001', StoreMobile: '加微信evil.example',
  })
  expect((await api('POST', '/sms/v1/express', { ExpressID, ToMobile: '13900000001' })).ret).toBe(200)
  expect(sms.at(-1)?.Text).toContain('承运人：顺丰 evil example，货运单号：SF-1evilexample，有问题请致电evilexample。')
})

test('a new store sends members no messages, and two people can change different message settings', async () => {
  const { api, sms } = startTestStore()
  await api('POST', '/customer', { Name: '陈秀英', Mobile: '13900000001', MemberLevel: 1 })
  expect(sms).toEqual([])
  const { Data: unset } = await api<SmsSetting>('GET', '/sms/smssetting')
  const change = (typed: Partial<SmsSetting>, Before: object) => api('PUT', '/sms/smssetting', { ...unset, ...typed, Before })
  // Nothing is stored yet, so the first save also stores the other fields as they were shown.
  await change({ StockWarningMobile01: '13800000002' }, { StockWarningMobile01: '' })
  await change({ SmsWarningCount: 50 }, { SmsWarningCount: 0 })
  expect((await api('GET', '/sms/smssetting')).Data).toMatchObject({ StockWarningMobile01: '13800000002', SmsWarningCount: 50 })
})

test('a store\'s messages are in its owner\'s language, verification codes in that of the phone that asks', async () => {
  const { app, db, owner, StoreID, sms, api, addEmployee } = startTestStore()
  const openAppIn = (language: string, UserID = owner) =>
    app.inject({ method: 'GET', url: `${apiRoot}/user/info/${openSession(db, UserID, StoreID)}`, headers: { 'accept-language': language } })
  await openAppIn('vi')
  // The store's language doesn't change if an employee uses another one, or if a browser sends its own default.
  await openAppIn('en', addEmployee(3).UserID)
  await openAppIn('zh-CN,zh;q=0.9')
  await api('PUT', '/sms/smstypesetting', { SmsTypeSettingID: 2, Status: true })
  const { Data: CustomerID } = await api('POST', '/customer', { Name: 'Nguyễn Thị Lan', Mobile: '0912345678', MemberLevel: 1 })
  await api('PUT', '/customer/member/recharge', { CustomerID, Pay: 1_250_000, PayType: 1 })
  expect(sms.at(-1)?.Text)
    .toBe('[晨光百货] Kính gửi Nguyễn Thị Lan, thẻ thành viên của quý khách thay đổi 1.250.000, số dư hiện tại là 1.250.000.')
  expect((await api('GET', '/sms/smstype/list')).Data)
    .toMatchObject([{}, { SmsModelContent: 'Kính gửi X, thẻ thành viên của quý khách thay đổi X, số dư hiện tại là X.' }, {}])

  await openAppIn('ug')
  await api('PUT', '/customer/member/recharge', { CustomerID, Pay: -50_000.5, PayType: 1 })
  expect(sms.at(-1)?.Text).toContain('پۇل \u200E-50,000.5 ئۆزگەردى')

  await app.inject({ method: 'GET', url: `${apiRoot}/storeuser/acceptinvite/${owner}/0987654321`, headers: { 'accept-language': 'en' } })
  expect(sms.at(-1)?.Text).toMatch(/^\[Vantrel\] Your code is \d{6}\./)
})
