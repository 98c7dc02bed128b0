/*
 * Checks labels from the choice of their fields to the length of paper they take. The first tests
 * compare plain text, while the later ones build printer bytes with `bytesOf` and read them back
 * through `printOn`. Variants of `rice` are spread copies, so no test changes it for another.
 */
import { expect, test } from 'vitest'
import { createBarCodeCommand, splitPrintoutIntoPieces, encodeForPrinter } from '#server/print/printerBytes.ts'
import {
  labelLines, labelPapers, labelPrintout, repeatForEachLabel, textUnderBarCode, wrapToPaper, defaultFields, defaultLabelSettings,
} from '#src/app/goods/labels.ts'
import type { LabelGoods, LabelSettings } from '#src/app/print/printData.ts'
import { ToArrayBuffer } from '#src/utils/bytes.ts'
import { printOn } from '../../../tests/printer/paper.ts'

const rice: LabelGoods = { ProductID: 1, ProductName: '大米', BarCode: '6901234567892', Spec: '5kg', RetailPrice: 35.9, Price: 30, Amount: 3 }
/**
 * `shown` counts fields from 1, as their ids do, hence `index + 1`.
 */
const fieldList = (...shown: number[]) => defaultFields().map((field, index) => ({ ...field, selected: shown.includes(index + 1) }))

test('a label has the fields that the settings choose, and the document\'s price if there is no retail price', () => {
  // `rice` has no brand, yet the chosen field keeps its line, with nothing after the colon.
  expect(labelLines(rice, '晨光百货', fieldList(1, 3, 4, 6))).toEqual(['店名：晨光百货', '品牌：', '型号规格：5kg', '价格：¥35.9'])
  expect(labelLines({ ...rice, RetailPrice: 0 }, '', defaultFields())).toEqual(['名称：大米', '价格：¥30'])
})

// A line holds 28 narrow characters, and two fields on 58*30 leave one spare line, so a name gets
// two. Whole words would put "mat lanh sach gau cho nam 63g" (29) on the second line and need a
// third, so that name is cut inside "mat" instead.
test.each([
  ['Sữa tươi tiệt trùng Vinamilk 180ml', ['名称：Sua tuoi tiet trung', 'Vinamilk 180ml']],
  ['Bánh quy bơ Danisa hộp thiếc xanh quà biếu 454 g', ['名称：Banh quy bo Danisa hop', 'thiec xanh qua bieu 454 g']],
  ['Dầu gội Clear bạc hà mát lạnh sạch gàu cho nam 63g', ['名称：Dau goi Clear bac ha m', 'at lanh sach gau cho nam 63g']],
  ['گۆشلۈك نان ۋە قارا چاي 红茶 25kg', ['名称：goshluk nan we qara', 'chay 红茶 25kg']],
])('the name "%s" on a label breaks between words, unless its end would be lost', (name, lines) => {
  expect(wrapToPaper([`名称：${name}`, '价格：7'], '58*30')).toEqual([...lines, '价格：7'])
})

const base64 = (bytes?: Buffer) => bytes?.toString('base64') ?? ''

/** The bytes that the printer gets for one label, made by the same functions of server and phone as in the app. */
const bytesOf = ({ BarCode: code = '', ...goods }: LabelGoods, settings: LabelSettings, inPieces: boolean) => {
  const { labelTypeData, fieldList } = settings
  const height = labelPapers[labelTypeData].barHeight
  const bars = createBarCodeCommand({ code, width: 3, height, left: 50, captionFont: 0, captionPlace: 0 })
  const lines = wrapToPaper(labelLines(goods, '晨光百货', fieldList), labelTypeData)
  const text = encodeForPrinter(textUnderBarCode(code, lines))
  // The job needs the count of lines after wrapping, since line height and closing feed are
  // computed from it. An array of pieces or a single string selects how blank lines are treated.
  const printout = labelPrintout(base64(bars), inPieces ? splitPrintoutIntoPieces(text).map(base64) : base64(text), lines.length, settings)
  return printout.flatMap(piece => [...new Uint8Array(ToArrayBuffer(piece))])
}

const codes = [
  '690123456789', '6901234567892', '20240101000017', '2024010100017', '202401010000017', '20240101000000000017', '7',
  'TB-240000017', 'TB-2024-00017', 'TB-2024-000017', 'A{7', '12345',
]

test.each<[what: string, size: LabelSettings['labelTypeData'], inPieces: boolean, rows?: Partial<LabelSettings>]>([
  ['58*30', '58*30', true],
  ['58*40', '58*40', true],
  ['58*30 from an iPhone', '58*30', false],
  ['58*40 from an iPhone', '58*40', false],
  ['58*30 from an iPhone, without blank lines', '58*30', false, { printTopRowHeight: 0, printBottomRowHeight: 0 }],
])('each label of %s stays on its own paper, however long codes and names are', (_, labelTypeData, inPieces, rows) => {
  const names = ['水', '农夫山泉饮用天然矿泉水整箱装', '东北长粒香米\u00a0\u200b5kg', 'Coca-Cola Zero Sugar 1.5 L x 12 bottles, one pallet and another one']
  const settings = { ...defaultLabelSettings(), labelTypeData, ...rows }
  const labels = codes.map((BarCode, place) => ({ ...rice, BarCode, ProductName: names[place % names.length] ?? '' }))
  // The labels form one continuous stream, so a label of the wrong length would also shift those
  // after it.
  const paper = printOn(labelTypeData, Uint8Array.from(labels.flatMap(label => bytesOf(label, settings, inPieces))))
  expect(paper.mistakes).toEqual([])
  expect(paper.codes).toEqual(codes)
  expect(paper.lines.filter(line => line === '    价格：￥35.9')).toHaveLength(codes.length)
  // "名称：" takes 6 columns and the next 11 characters 22, which fills the 28 and leaves these three
  // for the second line.
  expect(paper.lines).toContain('    整箱装')
  expect(paper.lines).toContain('    名称：东北长粒香米 5kg')
})

test('a product gets as many labels as its quantity, or as the settings say', () => {
  const goods = [{ ...rice, Amount: 0 }, { ...rice, Amount: 2.7 }, { ...rice, Amount: -1 }]
  // 2.7 is cut to 2, while 0 and -1 give no label, because the default `printNumber` of 0 leaves
  // the choice to the quantity.
  expect(repeatForEachLabel(goods, defaultLabelSettings())).toEqual([goods[1], goods[1]])
  expect(repeatForEachLabel(goods, { ...defaultLabelSettings(), printNumber: 1 })).toEqual(goods)
})

// 256 is the paper's 240 dots plus the gap of 16, and a blank line is 30. Four lines on top add
// three: 256 + 90 = 346. Without one, Android gets 226, but an iPhone makes up for it at the
// bottom.
test.each<[phone: 'iPhone' | 'Android phone', above: number, below: number, length: number]>([
  ['Android phone', 1, 1, 256], ['Android phone', 0, 1, 226], ['Android phone', 4, 1, 346],
  ['iPhone', 1, 1, 256], ['iPhone', 0, 0, 256], ['iPhone', 1, 4, 346],
])('if an %s prints a label of 256 dots with %d blank lines at the top and %d at the bottom, it takes %d dots of paper', (
  phone, printTopRowHeight, printBottomRowHeight, length,
) => {
  // With one blank line on top, `rice` takes 30 + 100 for the bars + 3 × 30 for code, name and
  // price + a feed of 36 = 256.
  expect(printOn(
    '58*30',
    Uint8Array.from(bytesOf(rice, { ...defaultLabelSettings(), printTopRowHeight, printBottomRowHeight }, phone !== 'iPhone')),
  ).length).toBe(length)
})
