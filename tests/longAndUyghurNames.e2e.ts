import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import { languageMap as vietnamese } from '#src/static/lang/vi_VN.ts'
import { formatTime } from '#src/utils/dates.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const milk = 'Sữa tươi tiệt trùng Vinamilk 180ml'
const company = 'Công ty TNHH Thương mại và Dịch vụ Minh Phát'

test.each([
  ['a product', '/pages/goods/crud/add', 'Tối đa 90 ký tự', milk, 'Lưu'],
  ['a customer', '/pages/index/guest/crud/add', 'Tên khách hàng', company, 'Lưu'],
  ['a unit', '/pages/goods/select/selectUnit', 'Vui lòng nhập tên đơn vị (tối đa 9 ký tự)', 'cuộn', 'Lưu'],
  ['an expense type', '/pages/index/billing/otherMore/otherMoreAdd?type=2', 'Vui lòng nhập tên mục (tối đa 20 ký tự)', 'Tiền điện', 'Lưu'],
  ['a customer label', '/pages/index/guest/crud/tagSetting', 'Nhập nhãn (tối đa 12 ký tự)', 'Khách quen', vietnamese['新增']],
  ['an employee', '/pages/personal/pages/personal/security/name/name', 'Sửa tên (tối đa 33 ký tự)', 'Nguyễn Thị Phương Thảo', vietnamese['完成']],
])('with the app in Vietnamese, the form for the name of %s accepts more characters than in Chinese', async (_, route, hint, name, save = '') => {
  const { page, tap } = phoneActions(await store.openPage(route, { ...store.owner, Language: 'vi_VN' }))
  if (route.endsWith('selectUnit')) await tap('Thêm')
  await page.getByPlaceholder(hint).or(page.getByRole('textbox', { name: hint, exact: true })).pressSequentially(name)
  const response = page.waitForResponse(answer => answer.request().method() !== 'GET' && answer.request().postData()?.includes(name) === true)
  await page.getByRole('button', { name: save, exact: true }).last().tap()
  expect([201, 204]).toContain((await (await response).json()).ret)
})

test('a colleague whose app is in Chinese can keep or shorten a long Vietnamese name, but not make it longer', async () => {
  const { ProductID } = await store.addGoods({ ProductName: milk, RetailPrice: 7 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: company })
  const save = async (route: string, field: string, text: string, notice: string) => {
    const { page, screen, tap, confirm } = phoneActions(await store.openPage(route))
    await tap('编辑')
    await screen.getByRole('textbox', { name: field, exact: true }).fill(text)
    await tap('保存')
    if (notice.startsWith('编辑')) await confirm()
    await expectNotice(page, notice)
  }
  const goods = `/pages/goods/crud/detail?id=${ProductID}`
  await save(goods, '零售价', '8', '修改成功')
  await save(goods, '货品名称', `${milk} x4`, '货品名称不能超过30位')
  expect(await store.callApi<Product>('GET', `/product/${ProductID}`)).toMatchObject({ ProductName: milk, RetailPrice: 8 })
  await save(goods, '货品名称', milk.replace('180ml', '1L'), '修改成功')

  const customer = `/pages/index/guest/crud/detail?CustomerID=${CustomerID}`
  await save(customer, '备注', '老客户', '编辑客户成功')
  await save(customer, '客户名称', `${company} 2`, '内容太长，最多20个字')
  await save(customer, '客户名称', company.replace('Công ty ', ''), '编辑客户成功')
  expect(site.db.get('select Name, Description from customer where CustomerID = ?', CustomerID))
    .toEqual({ Name: 'TNHH Thương mại và Dịch vụ Minh Phát', Description: '老客户' })
}, 120_000)

test('a store outside China can remove the Chinese province from its address', async () => {
  site.db.update(
    'store',
    { DeliveryMan: 'Lan', DeliveryMobile: '0912345678', DeliveryAddress: '广东省,深圳市,南山区,12 Nguyễn Văn Linh' },
    { StoreID: store.StoreID },
  )
  const { page, tap, screen } = phoneActions(
    await store.openPage('/pages/personal/pages/personal/address/settingAddress', { ...store.owner, Language: 'vi_VN' }),
  )
  await tap(/广东省/)
  await page.getByText('Không có', { exact: true }).tap()
  await expect.poll(() => screen.getByText('深圳市').count()).toBe(0)
  await tap('Lưu')
  await expect.poll(() => site.db.get('select DeliveryAddress from store')).toEqual({ DeliveryAddress: ',,,12 Nguyễn Văn Linh' })
})

test('names with Uyghur words run from right to left and are cut off at their end, whatever the first word or the phone\'s language is', async () => {
  const name = 'Lavazza ئالىم قادىر 2'
  site.db.update('store', { ShopName: 'Anar دۇكىنى' }, { StoreID: store.StoreID })
  const guestInfo = await store.callApi<Customer>('GET', `/customer/${await store.callApi<number>('POST', '/customer', { Name: name })}`)
  const goods = await store.addGoods({ ProductName: 'ئىستاكان 350g چىرايلىق قارا چاي 25kg خالتا', Spec: 'چوڭ 5L', Amount: 9 })
  const sums = { TotalPrice: 9, TotalPriceFinal: 9 }
  const orderID = await store.sell(goods, 1, 9, { CustomerID: guestInfo.CustomerID })
  await store.sell(await store.addGoods({ ProductName: 'Nescafé قەھۋە 100g چوڭ قۇتىلىق، شېكەرسىز', Amount: 9 }), 1, 9)
  await store.callApi('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: guestInfo.CustomerID, OrderDate: formatTime(), DeliveryDate: formatTime(), ...sums, SettleAccountID: 1 },
    ReserveOrderProducts: [{ ProductID: goods.ProductID, Amount: 1, Price: 9, ...sums }],
  })
  const faults: string[] = []
  for (const [Language, path, first, next] of [
    ['zh_UEY', '/pages/detail/detail', 'ئىستاكان', '350g'],
    ['zh_UEY', '/pages/detail/detail', 'Nescafé', 'قەھۋە'],
    ['en_US', '/pages/detail/detail', 'ئىستاكان', '350g'],
    ['zh_UEY', '/pages/index/orderList/orderList', 'ئىستاكان', '350g'],
    ['zh_CN', '/pages/index/orderList/orderList', 'ئىستاكان', '350g'],
    ['zh_CN', '/pages/index/billing/billing', 'Lavazza', 'ئالىم'],
    ['zh_CN', '/pages/index/billing/billing?saleButtonTag=3', 'Lavazza', 'ئالىم'],
    ['zh_UEY', '/pages/index/billing/billing?saleButtonTag=3', 'Lavazza', 'ئالىم'],
    ['zh_CN', '/pages/goods/goods', 'Nescafé', 'قەھۋە'],
    ['zh_CN', `/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`, 'چوڭ', '5L'],
    ['zh_CN', `/pages/share/shareSalesOrder?orderID=${orderID}`, 'Lavazza', 'ئالىم'],
    ['zh_UEY', `/pages/share/shareSalesOrder?orderID=${orderID}`, 'Lavazza', 'ئالىم'],
    ['zh_CN', '/pages/personal/pages/personal/security/security', 'Anar', 'دۇكىنى'],
  ] as const) {
    const phone = await store.openPage(path, { ...store.owner, Language, guestInfo })
    const shown = phone.locator(topPage).getByText(first).last()
    await shown.waitFor()
    const isRight = await shown.evaluate((around, { first, next }) => {
      const text = [...around.childNodes].find(({ textContent }) => textContent?.includes(first)) ?? around
      const findBox = (word: string) => {
        const range = document.createRange()
        const at = text.textContent?.indexOf(word) ?? 0
        range.setStart(text, at)
        range.setEnd(text, at + word.length)
        return range.getBoundingClientRect()
      }
      const [frame, { left, right }] = [around.getBoundingClientRect(), findBox(first)]
      return left >= frame.left - 1 && right <= frame.right + 1 && left >= findBox(next).right - 1
    }, { first, next })
    if (!isRight) faults.push(`${path} in ${Language}`)
  }
  expect(faults).toEqual([])

  const rows = (await store.openPage('/pages/detail/detail', { ...store.owner, Language: 'en_US' })).locator(topPage)
  const [number, names] = [
    await rows.getByText(`XSD${orderID}`, { exact: true }).boundingBox(),
    await rows.getByText('ئىستاكان').last().boundingBox(),
  ]
  expect(number?.x, 'the number of a document stands before its goods').toBeLessThan(names?.x ?? 0)
}, 120_000)

/** The letters and digits of a text in the order in which people see them, from left to right. */
const readFromLeft = (shown: Locator) => shown.evaluate(around => {
  const texts = document.createTreeWalker(around, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  const letters: { letter: string, left: number }[] = []
  while (texts.nextNode()) {
    for (const [index, letter] of [...texts.currentNode.textContent ?? ''].entries()) {
      range.setStart(texts.currentNode, index)
      range.setEnd(texts.currentNode, index + 1)
      if (/[\p{L}\d]/u.test(letter)) letters.push({ letter, left: range.getBoundingClientRect().left })
    }
  }
  return letters.sort((a, b) => a.left - b.left).map(({ letter }) => letter).join('')
})

test.each(['Bahar بازىرى', 'ئايگۈل (Aygul) 7', 'ئالىم Tom Lee 22', '老王 نان چاي'])('the words of the name "%s" have the same order in a line of the sale, above its buttons and as the title of a sheet', async name => {
  const guestInfo = await store.callApi<Customer>('GET', `/customer/${await store.callApi<number>('POST', '/customer', { Name: name })}`)
  await store.addGoods({ ProductName: name, Amount: 9 })
  const { page, screen, pickGoods } = documentActions(await store.openPage('/pages/index/billing/billing', { ...store.owner, guestInfo }))
  await pickGoods(name, '1')
  const line = screen.locator('main').getByText(name).last()
  const lineText = await readFromLeft(line)
  expect(await readFromLeft(screen.locator('.party bdi'))).toBe(lineText)
  await line.tap()
  expect(await readFromLeft(page.getByRole('dialog').getByRole('heading'))).toBe(lineText)
})

test('above the buttons of a sale, a long Uyghur customer name is shortened in the middle, so that the branch number at its end stays visible', async () => {
  const guestInfo = await store.callApi<Customer>('GET', `/customer/${
    await store.callApi<number>('POST', '/customer', { Name: 'قەشقەر گۆش دۇكىنى چوڭ بازار (Aygul) 7' })
  }`)
  await store.addGoods({ ProductName: '核桃', Amount: 9 })
  const { screen, pickGoods } = documentActions(await store.openPage('/pages/index/billing/billing', { ...store.owner, guestInfo }))
  await pickGoods('核桃', '1')
  const isSeen = await screen.locator('.party bdi').evaluate(name => {
    const range = document.createRange()
    range.selectNodeContents(name)
    const last = [...name.querySelectorAll('span')].findLast(part => part.textContent)?.firstChild
    if (last) range.setStart(last, (last.textContent?.length ?? 0) - 1)
    return range.getBoundingClientRect().left >= name.getBoundingClientRect().left
  })
  expect(isSeen).toBe(true)
})

test('no line of a Uyghur product name ends with a number and its hyphen ("1-"), which would look like "-1"', async () => {
  const { ProductID } = await store.addGoods({ ProductName: 'قەشقەر گۆشلۈك نان 1-دەرىجىلىك', Amount: 9 })
  const findWidthsWithTornHyphen = async (page: string) => {
    const phone = await store.openPage(page, { ...store.owner, Language: 'zh_UEY' })
    const name = phone.locator(topPage).getByText('قەشقەر گۆشلۈك').first()
    await name.waitFor()
    return name.evaluate(around => {
      const [text] = around.childNodes
      const findLineTop = (at: number) => {
        const range = document.createRange()
        range.setStart(text ?? around, at)
        range.setEnd(text ?? around, at + 1)
        return range.getBoundingClientRect().top
      }
      const [hyphen, next] = [around.textContent?.indexOf('-') ?? 0, around.textContent?.indexOf('دەرىجىلىك') ?? 0]
      around.style.display = 'inline-block'
      return Array.from({ length: 40 }, (_, step) => 60 + 5 * step).filter(width => {
        around.style.width = `${width}px`
        return findLineTop(hyphen) !== findLineTop(next)
      })
    })
  }
  for (const page of ['/pages/goods/goods', `/pages/goods/crud/detail?id=${ProductID}`]) expect(await findWidthsWithTornHyphen(page), page).toEqual([])
})

test('a size such as 100g stays in one piece beside Uyghur words', async () => {
  const goods = await store.addGoods({ ProductName: 'Nescafé قەھۋە', Spec: '100g', BarCode: 'N-1', Amount: 9 })
  const boxed = await store.addGoods({ ProductName: 'شېكەر', Spec: 'قۇتا 250g', Amount: 9 })
  const faults: string[] = []
  for (const [Language, path, size] of [
    ['zh_UEY', '/pages/printBarcode/printBarcode', '100g'],
    ['zh_CN', '/pages/printBarcode/printBarcode', '100g'],
    ['en_US', `/pages/share/shareSalesOrder?orderID=${await store.sell(boxed, 1, 9)}`, '250g'],
  ] as const) {
    const phone = await store.openPage(path, { ...store.owner, Language })
    const shown = phone.locator(topPage).getByText(size === goods.Spec ? /قەھۋە.*100g/ : size).first()
    await shown.waitFor()
    const isWhole = await shown.evaluate((around, size) => {
      const texts = document.createTreeWalker(around, NodeFilter.SHOW_TEXT)
      while (texts.nextNode()?.textContent?.includes(size) === false);
      const text = texts.currentNode
      const range = document.createRange()
      const at = text.textContent?.indexOf(size) ?? 0
      const places = Array.from(size, (_, letter) => {
        range.setStart(text, at + letter)
        range.setEnd(text, at + letter + 1)
        return range.getBoundingClientRect()
      })
      return places.every(({ left }, letter) => Math.abs(left - (places[letter - 1]?.right ?? left)) < 2)
    }, size)
    if (!isWhole) faults.push(`${path} in ${Language}`)
  }
  expect(faults).toEqual([])
})

test('sizes and phone numbers between Uyghur words read from left to right', async () => {
  const goods = [
    ['ئەدىيال', '150×200cm', '150×200cm'],
    ['گۈرۈچ', '5-10 kg', '5-10 kg'],
    ['تېلېۋىزور', '4×M30', '4×M30'],
    ['60×40cm ئەينەك', '', '60×40cm'],
    ['قەنت 12×250g / قاپ', '', '12×250g'],
    ['تاختا 30 * 20 دانە', '', '30 * 20'],
    ['可乐 كولا', '500ml', '500ml'],
    ['دورا', '1:500 ml', '1:500 ml'],
    ['يەتكۈزۈش 139 0000 0001', '', '139 0000 0001'],
    ['ئالاقە +86 139 0000 0002', '', '86 139 0000 0002'],
    // Numbers with only a space between them are read one after the other from right to left: 2 packs of 500 g, 500 sheets of 210*297.
    ['سۈت 2 500 گرام', '', '500 2'],
    ['قەغەز 210*297 500 ۋاراق', '', '500 210*297'],
    ['شەربەت 250ml 24 قۇتا', '', '24 250ml'],
    ['پاكېت 30 x 40 cm 100 دانە', '', '100 30 x 40 cm'],
    ['人民路18-2 301 ئابلىز', '', '人民路18-2 301'],
    ['ئادىلغا 3号楼 2单元 301 ئەۋەتىڭ', '', '3号楼 2单元 301'],
    // Numbers between Latin words keep their place.
    ['كاكاۋ Super 3 in 1 خالتا', '', 'Super 3 in 1'],
    ['iPhone 15 Pro 256GB تېلېفون', '', 'iPhone 15 Pro 256GB'],
    ['ئېلخەت 12345678@qq.com', '', '12345678@qq.com'],
    ['پوچتا 13800000001@163.com', '', '13800000001@163.com'],
    ['بانكا 6222 0212 3456 7890', '', '6222 0212 3456 7890'],
  ] as const
  for (const [ProductName, Spec] of goods) await store.addGoods({ ProductName, Spec, Amount: 9 })
  const allInSight = { viewport: { width: 375, height: 3000 } }
  const rows = (await store.openPage('/pages/printBarcode/printBarcode', store.owner, allInSight)).locator(topPage)
  const faults: string[] = []
  for (const [name, , size] of goods) {
    const read = await readFromLeft(rows.getByText(/\p{Script=Arabic}+/u.exec(name)?.[0] ?? '').first())
    if (!read.includes(size.replace(/[^\p{L}\d]/gu, ''))) faults.push(`${size} reads ${read}`)
  }
  expect(faults).toEqual([])
})

test('a number such as 18-2-301 reads from left to right in a Uyghur name of a customer or account and in a product\'s size', async () => {
  site.db.update('settleaccount', { SettleAccountName: 'بانكا 18-2-301' }, { StoreID: store.StoreID, SettleAccountID: 1 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: 'ئادىل 18-2-301' })
  const orderID = await store.sell(await store.addGoods({ ProductName: '馕', Spec: 'رەخت 18*2*301', Amount: 9 }), 1, 2, { CustomerID })
  for (const [page, word] of [
    [`/pages/share/shareSalesOrder?orderID=${orderID}`, 'ئادىل'],
    [`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`, 'ئادىل'],
    ['/pages/goods/goods', 'رەخت'],
    ['/pages/index/billing/billing?saleButtonTag=3', 'بانكا'],
  ] as const) {
    const phone = await store.openPage(page)
    expect(await readFromLeft(phone.locator(topPage).getByText(word).first()), page).toMatch(/^182301/)
  }
  const claim = phoneActions(await store.openPage('/pages/index/billing/myExpenses/myExpenses'))
  await claim.tap(/^账户类型/)
  expect(await readFromLeft(claim.page.getByRole('option', { name: 'بانكا' })), 'in a list of accounts').toMatch(/^182301/)
  const transfer = phoneActions(await store.openPage('/pages/personal/pages/personal/account/transfer'))
  await transfer.tap('转出账户')
  await transfer.page.getByRole('option', { name: 'بانكا' }).tap()
  expect(await readFromLeft(transfer.screen.getByText('بانكا')), 'in a transfer').toMatch(/^182301/)
})

test('in the Chinese app, the balance stands beside the name of a Uyghur account, not between the name and its number', async () => {
  site.db.update('settleaccount', { SettleAccountName: 'بانكا 18-2-301' }, { StoreID: store.StoreID, SettleAccountID: 1 })
  await store.callApi('POST', '/supplier', { SupplierName: '山里茶农' })
  await store.addGoods({ ProductName: '茶叶' })
  const { page, tap, chooseParty, pickGoods } = documentActions(await store.openPage('/pages/index/billing/billing?hover=1&&purchaseButtonTag=1'))
  await chooseParty('山里茶农')
  await pickGoods('茶叶', '1')
  await tap(/^运费支出/)
  await page.getByRole('dialog', { name: '运费支出' }).getByRole('button', { name: /^账户/ }).tap()
  expect(await readFromLeft(page.getByRole('option', { name: 'بانكا' }))).toMatch(/^182301\p{Script=Arabic}+余额/u)
})

test('in Uyghur, a house number at the start of a customer\'s name is on the right, one at the end of the address on the left', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '18-2-301 ئابلىز', Address: 'قەشقەر 18-2-301' })
  const phone = await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`, { ...store.owner, Language: 'zh_UEY' })
  expect(await readFromLeft(phone.locator(topPage).getByText('ئابلىز'))).toMatch(/182301$/)
  const address = phone.locator(`${topPage} textarea`)
  const shown = await address.screenshot()
  await address.evaluate((field: HTMLTextAreaElement) => { field.value = '\u2067قەشقەر \u206618-2-301\u2069\u2069' })
  expect(shown.equals(await address.screenshot())).toBe(true)
})

test('a Chinese address that is copied from a record in the Uyghur app contains no invisible characters', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老王', Address: '喀什市人民路18号' })
  const phone = await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`, { ...store.owner, Language: 'zh_UEY' })
  expect(await phone.locator(`${topPage} textarea`).inputValue()).toBe('喀什市人民路18号')
})

test('above the buttons of a receipt, a Uyghur account name shows its whole card number', async () => {
  const name = 'سودا بانكىسى كارتىسى 6228 4804 0256 4890'
  await store.callApi('POST', '/settleaccount', { SettleAccountName: name, AccountTypeID: 1 })
  const guestInfo = await store.callApi<Customer>('GET', `/customer/${await store.callApi<number>('POST', '/customer', { Name: '阿凡提超市' })}`)
  const { tap, screen } = phoneActions(await store.openPage('/pages/index/billing/billing?saleButtonTag=3', { ...store.owner, guestInfo }))
  await tap(/^账户/)
  await tap(/سودا/)
  const isCut = screen.getByRole('button', { name, exact: true }).locator('span').first().evaluate(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
  expect(await isCut).toBe(false)
})

test('an address with a Uyghur word that is copied from a record contains no invisible characters', async () => {
  const Address = '喀什市人民路18号 3单元 301 ئابلىز'
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老王', Address })
  const phone = await store.openPage(`/pages/index/guest/crud/detail?CustomerID=${CustomerID}`, store.owner, {
    isMobile: false, hasTouch: false, permissions: ['clipboard-read', 'clipboard-write'],
  })
  await phone.locator(`${topPage} textarea`).click({ clickCount: 3, force: true })
  await phone.keyboard.press('ControlOrMeta+c')
  expect(await phone.evaluate(() => navigator.clipboard.readText())).toBe(Address)
})

test('a Uyghur remark runs from right to left in its field, even if the app is in Chinese', async () => {
  const orderID = await store.sell(await store.addGoods({ ProductName: 'نان', Amount: 9 }), 1, 2, { Desc: 'ئەتە 2 خالتا (25kg) ئەۋەتىڭ' })
  const phone = await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`)
  const remark = phone.locator(topPage).getByRole('textbox', { name: '备注' })
  await expect.poll(() => remark.inputValue()).toContain('25kg')
  await remark.scrollIntoViewIfNeeded()
  const shown = await remark.screenshot()
  await remark.evaluate(field => field.setAttribute('dir', 'rtl'))
  expect(shown.equals(await remark.screenshot())).toBe(true)
})

test('a Uyghur product name looks the same in its field with and without the cursor', async () => {
  const { ProductID } = await store.addGoods({ ProductName: 'چاي 350g (25kg) 2' })
  const { screen, tap } = phoneActions(await store.openPage(`/pages/goods/crud/detail?id=${ProductID}`))
  await tap('编辑')
  const field = screen.getByRole('textbox', { name: '货品名称' })
  await field.focus()
  const typed = await field.screenshot({ caret: 'hide' })
  await field.blur()
  expect(typed.equals(await field.screenshot())).toBe(true)
})

test('a long product size doesn\'t run out of its row in the list of customers who have reserved the product', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '窗帘', Spec: '宽两米四高两米六加厚遮光带衬布米白色配罗马杆一根', Amount: 9 })
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '布艺店' })
  await store.callApi('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID, OrderDate: formatTime(), DeliveryDate: formatTime(), SettleAccountID: 1 },
    ReserveOrderProducts: [{ ProductID, Spec: '宽两米四高两米六加厚遮光带衬布米白色配罗马杆一根', Amount: 1, Price: 9, TotalPrice: 9 }],
  })
  const phone = await store.openPage(`/pages/index/orderList/countDetail?ID=${ProductID}&TotalAmount=1&name=窗帘`)
  const size = phone.locator(topPage).getByText('罗马杆')
  await size.waitFor()
  expect(await size.evaluate(text =>
    text.getBoundingClientRect().right <= (text.closest('.main')?.getBoundingClientRect().right ?? 0) + 1)).toBe(true)
})

test('on the page of a stock check, a product\'s long remark begins right behind its label, not on a new line', async () => {
  const goods = await store.addGoods({ ProductName: '窗帘', Description: '左边货架第二层，靠窗的那一排，先卖去年剩下的', Amount: 9 })
  const shoppingArr = [{
    ...goods, unitName: '个', count: 0, price: 0, depositCount: 9, realCount: 9, cost: 0,
    profitLossCount: '0', profitLossPrice: '0.00',
  }]
  const phone = await store.openPage('/pages/detail/inventory/inventory', { ...store.owner, shoppingArr })
  const remark = phone.locator(topPage).getByText('左边货架')
  await remark.waitFor()
  expect(await remark.evaluate(({ firstChild, textContent }) => {
    const [colon, first] = [':', '左'].map(letter => {
      const at = textContent.indexOf(letter)
      const range = document.createRange()
      range.setStart(firstChild ?? document, at)
      range.setEnd(firstChild ?? document, at + 1)
      return range.getBoundingClientRect()
    })
    return Math.hypot((first?.left ?? 0) - (colon?.right ?? 0), (first?.top ?? 0) - (colon?.top ?? 0))
  })).toBeLessThan(2)
})
