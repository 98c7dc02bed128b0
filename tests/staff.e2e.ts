import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { phoneActions } from './phoneActions.ts'
import { fillMobileAndRequestSms, expectNotice, fillMobileAndCodes, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
const personal = '/pages/personal/pages/personal'

const readLastSms = (pattern: RegExp) => pattern.exec(site.sms.at(-1)?.Text ?? '')?.[1] ?? ''

/** Changes one field in an employee's record on the owner's phone, such as the role. */
const changeEmployee = async (ownerPage: Page, name: string | RegExp, field: RegExp, value: string) => {
  const owner = phoneActions(ownerPage)
  await owner.tap(name)
  const sheet = ownerPage.getByRole('dialog', { name: '编辑员工' })
  await sheet.getByRole('button', { name: field }).tap()
  await ownerPage.getByRole('option', { name: value, exact: true }).tap()
  await sheet.getByRole('button', { name: '保存' }).tap()
  await expectNotice(ownerPage, '保存成功')
  await sheet.waitFor({ state: 'hidden' })
}

/** Fills in the form for a new employee on the owner's phone, and presses its button twice, as users in a hurry do. */
const addEmployee = async (ownerPage: Page, mobile: string, name: string, password = 'abc123') => {
  const { tap, type, screen } = phoneActions(ownerPage)
  await tap('添加手机账号')
  await type('输入要填的手机号码（必填）', mobile)
  await type('输入要添加人的姓名', name)
  await type('请输入密码 (6-16个字符)', password)
  await type('请再次确认密码', password)
  await screen.getByRole('button', { name: '添加', exact: true }).dblclick()
}

test.each([
  '139000000a1', '139 0000 0001 转 801', '139****0001', '139 0000 0001，2号店小王',
])('"%s" is refused as the mobile number of a new employee', async mobile => {
  const ownerPage = await store.openPage(`${personal}/userManage/userManage`)
  await addEmployee(ownerPage, mobile, '小李')
  await expectNotice(ownerPage, '请输入正确的手机号码')
})

test('a new salesperson can sell but sees no profit; another role, or the end of the job, takes effect with their next tap', async () => {
  await store.addGoods({ ProductName: '苹果', RetailPrice: 5, PurchaseCost: 3, InitialStock: 100, Amount: 100 })
  const ownerPage = await store.openPage(`${personal}/userManage/userManage`)
  const owner = phoneActions(ownerPage)
  await addEmployee(ownerPage, '13900000001', '小李')
  await expectNotice(ownerPage, '加入成功')
  await owner.expectText('营业员')

  const phone = await site.openPhone()
  const seller = phoneActions(phone)
  await phone.goto(site.url)
  await seller.signIn('13900000001', 'abc123')
  await seller.expectPage('index/index')
  expect(await seller.screen.innerText()).not.toContain('利润')

  const enterSale = async (count: string) => {
    await phone.goto(`${site.url}/#/pages/index/billing/billing?hover=0&saleButtonTag=1`)
    await seller.tap('选择货品')
    const row = seller.screen.locator('.entry', { hasText: '苹果' })
    await row.getByRole('button', { name: '增加' }).tap()
    await row.getByRole('textbox', { name: '数量' }).fill(count)
    await seller.tap('选好了')
  }
  await enterSale('2')
  await seller.tap('保存')
  await expectNotice(phone, '保存单据成功')
  await seller.expectPage('index/index')
  await seller.button('货品').waitFor()
  // After getting a role with more rights, the employee sees the button for statistics when they look at the phone again.
  await changeEmployee(ownerPage, '小李', /^员工权限/, '销售主管')
  await phone.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await seller.button('统计').waitFor()
  await enterSale('7')
  await changeEmployee(ownerPage, '小李', /^员工权限/, '仓库管理员')
  await seller.tap('保存')
  await phone.getByText('没有相关权限').first().waitFor()
  await seller.expectText('￥35.00')
  expect(site.db.all('select TotalPriceFinal from salesorder')).toEqual([{ TotalPriceFinal: 10 }])

  await changeEmployee(ownerPage, '小李', /^是否在职/, '否')
  await owner.expectText('离职')
  await phone.goto(`${site.url}/#/pages/index/index`)
  await phone.getByText('登录已过期，请重新登录').waitFor()

  // The next employee gets the same mobile number, but must not get the sales of the last one.
  await addEmployee(ownerPage, '13900000001', '小孙')
  await ownerPage.getByText('号码换了人，请先删除他').waitFor()
  await owner.confirm()
  await ownerPage.goBack()
  await owner.confirm()
  await owner.tap('删除 小李')
  await owner.confirm()
  await owner.screen.getByText('小李').waitFor({ state: 'detached' })
  await addEmployee(ownerPage, '13900000001', '小孙', 'sun456')
  await expectNotice(ownerPage, '加入成功')
  await owner.expectText('小孙')
  await ownerPage.goto(`${site.url}/#/pages/report/pages/report/saleAchieveStat/saleAchieveStat`)
  await owner.screen.getByRole('tab', { name: '本年' }).tap()
  await owner.expectText('小李(离职)')
  expect(await owner.screen.innerText()).not.toContain('小孙')
})

test('if the store\'s SIM card passes on to new employees, the phone of the first one can\'t sign in as any of them, or open a store with this number', async () => {
  const mobile = '13900000011'
  const addColleague = (UserName: string) =>
    store.callApi('POST', '/v1/storeuser/invitev1', { Status: 1, Password: 'abc123', RoleID: 4, UserName, Mobile: mobile })
  const removeColleague = () => site.db.run('delete from storeuser where UserID in (select UserID from user where Mobile = ?)', mobile)
  await addColleague('小周')
  const phone = await site.openPhone()
  await phone.goto(site.url)
  await phoneActions(phone).signIn(mobile, 'abc123')
  await phoneActions(phone).expectPage('index/index')
  /** Starts the app again, which then signs in automatically. */
  const restartApp = async () => {
    await phone.goto(`${site.url}?${Date.now()}`)
    return phoneActions(phone)
  }

  removeColleague()
  const { expectText, screen } = await restartApp()
  await expectText('您已不在门店“晨光百货”中。要继续在那里工作，请联系老板。')
  await expectText('请点“取消”，用您自己的手机号免费注册，再创建店铺')
  expect([await screen.getByRole('textbox').count(), await screen.getByRole('button').allTextContents()]).toEqual([0, ['取消']])

  const ownerPage = await store.openPage(`${personal}/userManage/userManage`)
  const owner = phoneActions(ownerPage)
  await addEmployee(ownerPage, mobile, '小吴')
  await expectNotice(ownerPage, '以前的员工知道这个密码，请换一个')
  await owner.type('请输入密码 (6-16个字符)', 'wu1234')
  await owner.type('请再次确认密码', 'wu1234')
  await owner.tap(/^添加$/)
  await expectNotice(ownerPage, '加入成功')

  // The third employee gets the mobile number and password of the first one, whose phone must not sign in as the third.
  removeColleague()
  await addColleague('小郑')
  await restartApp()
  await expectNotice(phone, '用户名或密码错误')
  expect(await screen.locator('input[type=password]').getAttribute('placeholder')).toBe('请输入密码')
})

test('a former employee who wants a store of their own is told to reset the password, and can then create it', async () => {
  const mobile = '13900000021'
  await store.callApi('POST', '/v1/storeuser/invitev1', { Status: 1, Password: 'abc123', RoleID: 4, UserName: '小何', Mobile: mobile })
  site.db.run('update user set IsProved = 1 where Mobile = ?', mobile)
  site.db.run('update storeuser set IsValid = 0 where UserID in (select UserID from user where Mobile = ?)', mobile)
  const phone = await site.openPhone()
  const { signIn, expectPage, tap, type, expectText, confirm } = phoneActions(phone)
  await phone.goto(site.url)
  await signIn(mobile, 'abc123')
  await expectText('请点“取消”，用“忘记密码”重设密码，登录后即可创建店铺')
  await tap('取消')

  await tap('立即登录')
  await tap('免费注册')
  await fillMobileAndRequestSms(site, phone, mobile)
  await expectNotice(phone, '账号已注册，请用“忘记密码”重设密码后登录')
  await phone.goBack()
  await tap('忘记密码')
  await fillMobileAndCodes(site, phone, mobile)
  await tap('下一步')
  await type('请输入新密码', 'own123')
  await type('请确认新密码', 'own123')
  await tap('重置密码')
  await confirm()

  await signIn(mobile, 'own123')
  await type('请输入您的店铺名称', '水果摊')
  await tap('确定')
  await expectPage('index/index')
  await expectText('水果摊')
})

test('an invited user joins once despite a double tap, and can\'t sign in before the owner has given them a role', async () => {
  const ownerPage = await store.openPage(`${personal}/userManage/userManage`, store.owner, { permissions: ['clipboard-read', 'clipboard-write'] })
  const owner = phoneActions(ownerPage)
  await owner.expectText('王店长')
  await ownerPage.evaluate(() => {
    Object.defineProperty(navigator, 'share', { value: async (card: ShareData) => { Object.assign(window, { card }) } })
  })
  await owner.tap('分享')
  const card = await ownerPage.evaluate(() => 'card' in window ? window.card as ShareData : undefined)
  expect(card?.title).toBe('13800000001邀请您加入店铺[晨光百货]')

  const phone = await site.openPhone()
  const guest = phoneActions(phone)
  await phone.goto(card?.url ?? '')
  await guest.expectText('13800000001邀请你加入[晨光百货]')
  await guest.type('请输入您的手机号码', '13900000002')
  await guest.tap('接受邀请')
  await guest.expectText('已通过短信发送验证码')
  await guest.type('请输入验证码', readLastSms(/码是(\d+)/))
  await guest.button('加入').dblclick()
  await phone.getByText('加入成功，密码已通过短信的方式发送至您的手机').waitFor()
  await guest.answerDialog('知道了')
  expect(site.db.all("select RoleID from storeuser join user using (UserID) where Mobile = '13900000002'")).toEqual([{ RoleID: 0 }])

  await guest.expectPage('login/login')
  await guest.signIn('13900000002', readLastSms(/密码是(\w+)/))
  await expectNotice(phone, '老板还没有给您分配权限')
  await ownerPage.reload()
  await changeEmployee(ownerPage, /^139/, /^员工权限/, '营业员')
  await guest.tap(/^登录$/)
  await guest.expectPage('index/index')
})

test('a new employee whose mobile number already has an account is invited instead of added', async () => {
  const page = await store.openPage(`${personal}/userManage/userManage`)
  const { answerDialog } = phoneActions(page)
  site.db.run("insert into user (UserName, Mobile, Created) values ('外人', '13900000003', '')")
  await addEmployee(page, '13900000003', '小王')
  await page.getByText('该手机号已有账号，请发送邀请，由本人确认加入').waitFor()
  await answerDialog('发送邀请')
  await expectNotice(page, '复制')
})

test('a store notice shows its text, its pictures and where its links lead, and runs no scripts', async () => {
  const noticeHtml = '&lt;p onclick="hacked=1"&gt;盘点&lt;/p&gt;<script>hacked=1</script><img src="x" onerror="hacked=1"><img style="width:2000px" src="data:image/gif;base64,R0lGODlhAQABAAAAACw="><a href="https://shop.example/plan">看安排</a><a href="javascript:hacked=1">点我</a><a href="xcx://pages/index/guest/guest">看客户</a>'
  site.db.insert('storenotice', { StoreID: store.StoreID, Title: '月底盘点', Context: noticeHtml, UserName: '刘敏', Created: '2026-12-24T08:00:00' })
  const page = await store.openPage(`${personal}/systemNotice/systemNotice?tag=1`)
  const { expectPage, tap, expectText, screen } = phoneActions(page)
  await screen.getByLabel('未读').waitFor()
  await tap(/月底盘点/)
  await expectText('盘点')
  await expectText('刘敏')
  await screen.getByText('点我').tap()
  await screen.getByText('盘点', { exact: true }).tap()
  const result = await screen.locator('article').evaluate(article => ({
    ran: 'hacked' in window,
    widest: Math.max(...[...article.querySelectorAll('img')].map(({ width }) => width)) <= article.clientWidth,
    leadsTo: [...article.querySelectorAll('a')].map(link => getComputedStyle(link, '::after').content),
  }))
  expect(result).toEqual({ ran: false, widest: true, leadsTo: ['" (shop.example)"', 'none', 'none'] })
  await screen.getByText('看客户').tap()
  await expectPage('index/guest/guest')
  await page.goBack()
  await expectText('月底盘点')
  await page.goBack()
  await expectText('2026-12-24')
  await screen.getByLabel('未读').waitFor({ state: 'detached' })
})

test('the settings for warnings by text message can be changed, but not if they couldn\'t be loaded', async () => {
  const page = await store.openPage('/pages/index/index')
  const { tap, expectText, type, screen } = phoneActions(page)
  await page.route('**/sms/smssetting/**', route => route.abort())
  await page.goto(`${site.url}/#${personal}/messageSetting/messageSetting`)
  await expectText('网络异常，请稍后再试')
  expect(await screen.getByRole('button', { name: '保存' }).count()).toBe(0)
  await page.unroute('**/sms/smssetting/**')
  await tap('重试')

  const warningSwitch = screen.getByRole('switch', { name: '短信预警开关' })
  await warningSwitch.tap()
  await expectNotice(page, '请先完善短信预警设置')
  expect(await warningSwitch.isChecked()).toBe(false)
  await type('请输入短信预警手机号码', '13900000009')
  await type('请输入短信预警条数', '50')
  await warningSwitch.tap()
  await tap('保存')
  await expectNotice(page, '保存成功')
  expect(site.db.all('select SmsWarningMobile, SmsWarningCount, WarningStatus from smssetting'))
    .toEqual([{ SmsWarningMobile: '13900000009', SmsWarningCount: 50, WarningStatus: 1 }])

  await screen.getByRole('tab', { name: '自动发送' }).tap()
  await screen.getByRole('switch', { name: /库存只剩/ }).tap()
  await expectNotice(page, '关闭成功')
})
