/*
 * Compares printed slips, or extracts from them, with exact expected texts. A sale and a purchase
 * return serve as base documents, and the tests override single fields of them. The `text` helper
 * first drops the entries that don't apply to a document and then creates the slip, so both steps
 * are tested together. Tabs and carriage returns are removed where only the visible layout
 * matters. The language is shared state: tests that change it switch back to `zh_CN` before their
 * expectations, so that a failed one doesn't affect later tests.
 */
import { expect, test, vi } from 'vitest'
import { ReceiptField, defaultReceipt, type ReceiptTemplate } from '#model/print.ts'
import { activateLanguage } from '#src/app/language.ts'
import type { PrintedLine } from '#src/app/print/printData.ts'
import { withoutUnusedEntries, type Receipt } from './receipt.ts'
import { receiptText } from './receiptText.ts'

vi.stubGlobal('document', { documentElement: {} })

const water: PrintedLine = { ProductID: 1, ProductName: '矿泉水', ProductPic: '', Amount: 24, UnitName: '瓶', Price: 1.5, TotalPrice: 36 }

/**
 * The unpaid 9.2 follows from 34.2 + 5 - 30. `memberSetting` is missing, which hides card and
 * points unless the order has such amounts. The slip's totals come from `order`, so they needn't
 * match the sum of the two product lines.
 */
const sale: Receipt = {
  orderType: 'XSD',
  isReturn: '0',
  order: {
    OrderID: 1042, OrderDate: '2026-12-24 09:03:07', CustomerID: 5, CustomerName: '张记小卖部', CustomerMobile: '13900000001',
    Count: 24, TotalPrice: 36, TotalPriceFinal: 34.2, discountRate: 95, Pay: 30, SalesOtherIncome: 5, ExpendTakenOff: 0,
    SettleAccountID: 1, ExpressID: 0, Desc: '放门口', AccumulativeArrears: 19.2,
  },
  products: [water, { ...water, ProductName: '农夫山泉矿泉水', Desc: '冰的' }],
  storeInfo: { ShopName: '晨光百货', Tel: '13800000001', Address: '幸福路3号' },
  UserName: '陈晨',
  accountName: '现金',
  QRCode: '',
  arrears: 9.2,
  currentDate: '2026-12-24 09:05:00',
}

/**
 * Has no `SupplierID`, so the deduction for returns is looked up with 0. The expected slip
 * therefore has no 退货抵扣 line, although `arrears` is 9.2.
 */
const purchase: Receipt = { ...sale, orderType: 'TJHD', isReturn: '1', order: { ...sale.order, SupplierName: '洁净日化' } }

const text = (receipt: Receipt, paper: '1' | '2' = '1', inPieces = false, template: ReceiptTemplate = defaultReceipt) =>
  receiptText(receipt, withoutUnusedEntries(receipt, template), { paper, inPieces })

test('a sale is printed on 58 mm paper with aligned columns and all its entries', () => {
  // Chinese characters count as two. 矿泉水 takes 6 of the 11 characters in its column, which leaves
  // 5 spaces; 农夫山泉矿 takes 10 and leaves 1. The shop name has four characters, so its table gives
  // 12 spaces. The empty line after the operator stands where the customer's phone and address
  // would be.
  expect(text(sale)).toBe(`\t\t            晨光百货
\t\t\r             销售单
客户：张记小卖部
单号：XSD1042
日期：2026-12-24 09:03:07
操作员：陈晨

--------------------------------
商品\t       \t数量   \t单价   \t金额
矿泉水\t     \t24瓶\t   \t1.5\t    \t36
农夫山泉矿\t \t24瓶\t   \t1.5\t    \t36
泉水
--------------------------------
总计\t        \t24\t       \t36.00

折扣率：95%
折后应收：34.20
其他收入：5.00
支付金额：30.00
结算账户：现金
本单欠款：9.20
累计应收欠款：19.2
备注： \t农夫山泉矿(冰的)
放门口
快递单号：无
打印时间：2026-12-24 09:05:00
--------------------------------
电话：13800000001
地址：幸福路3号
\t          \t\r欢迎下次光临！


`)
})

// Katakana lies within the character range that `splitName` cuts by count, so the name is split
// after five characters and not at a space.
test('a long Japanese product name continues in the next line like a Chinese one, so that the figures stay in their columns', () => {
  const lines = text({ ...sale, products: [{ ...water, ProductName: 'ポカリスエット' }] }).replaceAll('\t', '').split('\n')
  expect(lines).toEqual(expect.arrayContaining(['ポカリスエ 24瓶   1.5    36', 'ット']))
})

test('a purchase return is printed on 80 mm paper, without the entries that are only for customers', () => {
  // All seven characters of the longer name fit here, because this paper has room for nine. The
  // footer table has a single number, 18, which applies to texts of every length. The divider
  // above the store's phone is missing, as on all purchase documents.
  expect(text(purchase, '2')).toBe(`\t\t                    晨光百货
\t\t\r                   采购退货单
供应商：洁净日化
单号：JTD1042
日期：2026-12-24 09:03:07
操作员：陈晨

------------------------------------------------
商品\t               \t数量     \t单价     \t金额
矿泉水\t             \t24瓶\t     \t1.5\t      \t36
农夫山泉矿泉水\t     \t24瓶\t     \t1.5\t      \t36
------------------------------------------------
总计\t                \t24\t           \t36.00

折扣率：95%
折后应收：34.20
支付金额：30.00
结算账户：现金
累计应收欠款：19.2
备注： \t农夫山泉矿泉水(冰的)
放门口
打印时间：2026-12-24 09:05:00
电话：13800000001
地址：幸福路3号
\t                  \t\r欢迎下次光临！


`)
})

/**
 * Compares the index and not the entry's `id`, because `receiptText` also looks up entries by
 * their position in `printContent`.
 */
const without = (...fields: ReceiptField[]): ReceiptTemplate => ({
  ...defaultReceipt,
  printContent: defaultReceipt.printContent.map((entry, index) => fields.some(one => one === index) ? { ...entry, selected: 0 } : entry),
})

// In the row with the longest figures, these take 8, 7 and 10 characters. With the name and the
// smallest gaps the line would need 34 of 32, so the name moves to its own line. The figures alone
// then fit, with the first gap reduced from 11 to 5.
test.each<[description: string, line: Partial<PrintedLine>, paper: '1' | '2', row: string, template?: ReceiptTemplate]>([
  ['continues a long name in the next line', { ProductName: '农夫山泉矿水330ml', Amount: 2, Price: 3.5, TotalPrice: 7 }, '1',
    '农夫山泉矿\t \t2瓶\t    \t3.5\t    \t7\n水330ml\n'],
  ['aligns the quantity after a name with Latin letters', { ProductName: 'A4纸' }, '2', 'A4纸\t               \t24瓶\t     \t1.5\t      \t36\n'],
  ['has nine characters of the name on 80 mm paper, including spaces and brackets, and the rest in the next line', { ProductName: '可乐 1.5L(大)' }, '2', '可乐 1.5L(大\t       \t24瓶\t     \t1.5\t      \t36\n)\n'],
  ['leaves less space after a longer unit', { UnitName: '公斤' }, '1', '矿泉水\t     \t24公斤\t \t1.5\t    \t36\n'],
  ['begins with a line for the name if the figures need a whole line', { Amount: 1250.5, Price: 1234.56, TotalPrice: 1543817.28 }, '1',
    '矿泉水\n\t     \t1250.5瓶\t \t1234.56\t \t1543817.28\n'],
  ['shows the quantity alone for a product without a unit', { UnitName: '', Amount: 3 }, '1', '矿泉水\t     \t3\t      \t1.5\t    \t36\n'],
  ['leaves out the unit if the template does', {}, '1', '矿泉水\t     \t24\t     \t1.5\t    \t36\n', without(ReceiptField.unit)],
])('the printed row of a product %s', (_, line, paper, row, template) => {
  const printed = text({ ...sale, products: [{ ...water, ...line }] }, paper, false, template)
  expect(printed.split('金额\n')[1]?.split('---')[0]).toBe(row)
})

test('the text of a print slip begins with eight more spaces, which the server removes, if the phone sends it to the printer in pieces', () => {
  // Without a shop name the app's title is printed, but its 15 spaces are those for a text of
  // length 0, whatever the length of the title.
  expect(text({ ...sale, storeInfo: undefined }, '1', true).split('\n')[0]).toBe(`\t\t${' '.repeat(8 + 15)}Vantrel进销存`)
})

test('the customer\'s phone and address are printed above the products if the template selects them', () => {
  const template = { ...defaultReceipt, printContent: defaultReceipt.printContent.map(entry => ({ ...entry, selected: entry.id >= 18 })) }
  // The order has no address, yet its line is printed with an empty value: selected contact lines
  // don't depend on having content.
  expect(text(sale, '1', false, template)).toContain('操作员：陈晨\n客户电话：13900000001\n客户地址：\n---')
})

test('a print slip leaves out debts and other income of 0, and card and points if the store has neither discounts nor points for members', () => {
  // One of the two member settings is enough to keep both the card and the points entry.
  const cash: Receipt = {
    ...sale,
    memberSetting: { ISPoint: false, ISDiscount: true },
    arrears: 0,
    order: { ...sale.order, SalesOtherIncome: 0, AccumulativeArrears: undefined },
  }
  const names = (receipt: Receipt) => withoutUnusedEntries(receipt, defaultReceipt).printContent
    .filter(({ selected }) => selected)
    .map(({ name }) => name)
  // The names come in the order of the template's entries, which differs from the order in which
  // they are printed.
  expect(names(sale).filter(name => !names(cash).includes(name))).toEqual(['本单欠款', '累计应收欠款', '其他收入'])
  expect(names(cash).filter(name => !names(sale).includes(name))).toEqual(['会员卡支付', '积分抵扣'])
})

test('the printed remark of a product begins with the product\'s name and size', () => {
  const trousers = { ...water, ProductName: '高腰直筒牛仔裤', Desc: '改短3cm' }
  // The first product has an empty remark and adds nothing. The name is cut to five characters, as
  // in the table, before the size is added.
  expect(text({ ...sale, products: [{ ...trousers, Spec: '30', Desc: '' }, { ...trousers, Spec: '32' }] }))
    .toContain('备注： \t高腰直筒牛 32(改短3cm)\n')
})

test('a deposit, returned products and a linked receipt are printed before the paid amount', () =>
  expect(text({ ...sale, order: { ...sale.order, EarnestPay: 20, Returned: 5, SettledBy: 'SKD3' } }))
    .toContain('本单扣除订金：20.00\n退货抵扣：5.00\n收款单：SKD3\n支付金额：30.00\n'))

test('the fees of a supplier are printed before the paid amount of a purchase', () =>
  expect(text({ ...purchase, orderType: 'JHD', isReturn: '0' })).toContain('折后应收：34.20\n费用：5.00\n支付金额：30.00\n'))

test('a card payment is printed even if the store has switched off discounts and points for members', () => {
  const paid = text({ ...sale, memberSetting: { ISPoint: false, ISDiscount: false }, order: { ...sale.order, CardPay: 4 } })
  expect(paid).toContain('会员卡支付：4.00\n支付金额：30.00\n')
})

test('a printed return shows how much it reduced the debt, except for walk-in customers', () => {
  // Without a match the result is `undefined`, which shows that the line is missing and not that
  // it has an amount of 0.
  const offsetOf = (order: Partial<Receipt['order']>) =>
    /退货抵扣：.*/.exec(text({ ...sale, orderType: 'TXSD', isReturn: '1', arrears: 4.2, order: { ...sale.order, ...order } }))?.[0]
  expect([offsetOf({}), offsetOf({ CustomerID: 1 })]).toEqual(['退货抵扣：4.20', undefined])
})

test('a printed total of over ten million fits into its line', () => {
  const line = text({ ...sale, order: { ...sale.order, Count: 2400, TotalPrice: 12345678 } })
    .split('\n')
    .find(each => each.startsWith('总计'))
  // The three texts take 19 of 32 characters, which leaves 13. The first gap keeps its 8, and the
  // second shrinks from 7 to 5.
  expect(line?.replaceAll('\t', '')).toBe('总计        2400     12345678.00')
})

test('a Vietnamese print slip has no accents, and its lines break neither words nor numbers', async () => {
  await activateLanguage('vi_VN')
  const pepper = {
    ...water, ProductName: 'Tiêu Phú Quốc', Amount: 12.355, UnitName: '公斤', Price: 223500, TotalPrice: 2761342.5,
  }
  const rice = {
    ...water, ProductName: 'Gạo thơm Jasmine Long An loại 1 bao 25kg', Amount: 2, UnitName: '袋', Price: 312000, TotalPrice: 624000,
  }
  const milk = {
    ...water, ProductName: 'Sữa tươi tiệt trùng 4×180ml', Amount: 3, UnitName: '盒', Price: 32500, TotalPrice: 97500,
  }
  const lines = text({
    ...sale,
    order: { ...sale.order, CustomerName: '零售客户', TotalPriceFinal: 3385342.5 },
    products: [milk, pepper, rice, { ...pepper, Amount: 120.5, Price: 1234500, TotalPrice: 148757250 }],
  }).replace(/[\t\r]/g, '').split('\n')
  await activateLanguage('zh_CN')
  const table = lines.findIndex(line => line.startsWith('---'))
  expect(lines.slice(1, 3)).toEqual(['            Don ban', 'Khach hang: Khach le'])
  // Figures with spaces between digits need gaps of two. The first pepper row fits exactly: 1 + 9
  // + 2 + 7 + 2 + 11 = 32. The last one would need 33, so its digits are printed without spaces
  // and gaps of one suffice.
  expect(lines.slice(table + 1, table + 11)).toEqual([
    'San pham',
    '      So luong Don gia Tong tien',
    'Sua tuoi   3 hop  32 500  97 500',
    'tiet trung 4×180ml',
    'Tieu Phu Quoc',
    ' 12,355 kg  223 500  2 761 342,5',
    'Gao thom 2 tui  312 000  624 000',
    'Jasmine Long An loai 1 bao 25kg',
    'Tieu Phu Quoc',
    '      120,5 kg 1234500 148757250',
  ])
  expect(lines).toContain('Phai thu sau giam: 3 385 342,50')
  expect(lines.filter(line => line.length > 32)).toEqual([])
  expect(lines.filter(Boolean).at(-1)?.trim()).toBe('Hen gap lai quy khach!')
})

test('a long shop name and closing text in Vietnamese are wrapped, and each line is centred', async () => {
  await activateLanguage('vi_VN')
  const template = { ...defaultReceipt, printFoot: 'Hàng đã mua được đổi trong vòng 7 ngày\nCảm ơn' }
  const lines = text(
    { ...sale, storeInfo: { ShopName: 'Cửa hàng Kim khí Điện nước Hòa Phát', Tel: '', Address: '' } },
    '1',
    false,
    template,
  ).replace(/[\t\r]/g, '').trimEnd().split('\n')
  await activateLanguage('zh_CN')
  // The first line has 30 characters and gets 1 space, the second has 4 and gets 14. Centring the
  // text before wrapping it would give wrong results.
  expect(lines.slice(0, 2)).toEqual([' Cua hang Kim khi Dien nuoc Hoa', '              Phat'])
  expect(lines.slice(-3)).toEqual(['Hang da mua duoc doi trong vong', '             7 ngay', '             Cam on'])
})

test('the app in Uyghur prints in Chinese, with Uyghur names in Latin letters that wrap between words', async () => {
  const shop = { ShopName: 'ئالىم ناۋايخانىسى', Tel: '13800000001', Address: 'قەشقەر شەھىرى ئازادلىق يولى 12-نومۇر' }
  const products = [{ ...water, ProductName: 'گۆشلۈك نان', UnitName: 'دانە' }, { ...water, ProductName: 'قارا چاي 红茶 25kg خالتا' }]
  const order = {
    ...sale.order,
    CustomerName: 'ئابدۇراھمان قادىر ئاشخانىسى (قەشقەر)',
    Desc: 'ئەتە ئەتىگەن ئەكىلىپ بېرىڭ، 老板 张伟 ئېلىپ كېتىدۇ',
  }
  const print = () => [
    text({ ...sale, order, products, storeInfo: shop }),
    text({ ...sale, products: [{ ...water, Desc: '礼盒' }] }),
  ] as const
  // The same receipts are printed under both languages, because the slip must not depend on which
  // of them the phone uses.
  const [onChinesePhone, withRemark] = print()
  await activateLanguage('zh_UEY')
  const onUyghurPhone = print()
  await activateLanguage('zh_CN')
  expect(onUyghurPhone).toEqual([onChinesePhone, withRemark])
  const lines = onChinesePhone.replace(/[\t\r]/g, '').split('\n')
  expect(lines.slice(0, 4)).toEqual(['        alim nawayxanisi', '             销售单', '客户：abdurahman qadir ashxanisi', '(qeshqer)'])
  const table = lines.indexOf('商品       数量   单价   金额')
  expect(lines.slice(table + 1, table + 5)).toEqual(['goshluk    24dane 1.5    36', 'nan', 'qara chay  24瓶   1.5    36', '红茶 25kg xalta'])
  // Joining with | makes the line breaks visible. The space after the comma stays, because the
  // line breaks before the Chinese character that follows and not at the space.
  expect(lines.join('|')).toContain('|备注：ete etigen ekilip bering, |老板 张伟 elip ketidu|')
  expect(lines.slice(-6, -4)).toEqual(['地址：qeshqer shehiri azadliq', 'yoli 12-nomur'])
})
