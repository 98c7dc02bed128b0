import { expect, test } from 'vitest'
import { labelLines, labelPrintout, labelsOf, labelText, usualFields, usualLabel } from '#src/app/goods/labels.ts'
import type { LabelGoods } from '#src/app/print/printing.ts'

const rice: LabelGoods = { ProductID: 1, ProductName: '大米', BarCode: '6901234567892', Spec: '5kg', RetailPrice: 35.9, Price: 30, Amount: 3 }
const fieldList = (...shown: number[]) => usualFields().map((field, place) => ({ ...field, selected: shown.includes(place + 1) }))

test('a label says what the settings choose', () => {
  expect(labelLines(rice, '晨光百货', fieldList(1, 3, 4, 6))).toEqual(['店名：晨光百货', '品牌：', '型号规格：5kg', '价格：¥35.9'])
  expect(labelLines({ ...rice, RetailPrice: 0 }, '', usualFields())).toEqual(['名称：大米', '价格：¥30'])
})

test.each([
  ['58*30', []], ['58*30', ['名称：大米']], ['58*30', ['名称：大米', '价格：¥5']],
  ['58*40', ['名称：大米']], ['58*40', ['店名：晨光', '名称：大米', '品牌：', '价格：¥5']],
] as const)('a label of %s with %j is as long as the paper', (size, lines) => {
  const text = labelText('6901234567892', lines, size)
  expect(text.startsWith('\t\t         6901234567892\n')).toBe(true)
  expect(text.split('\n').length - 1).toBe(size === '58*30' ? 4 : 7)
})

test('goods get as many labels as there are of them, or as the settings say', () => {
  const goods = [{ ...rice, Amount: 0 }, { ...rice, Amount: 2.7 }, { ...rice, Amount: -1 }]
  expect(labelsOf(goods, usualLabel())).toEqual([goods[1], goods[1]])
  expect(labelsOf(goods, { ...usualLabel(), printNumber: 1 })).toEqual(goods)
})

test('blank lines stand around a label, whole or in pieces', () => {
  const settings = { ...usualLabel(), printTopRowHeight: 2 }
  expect(labelPrintout('QkFSUw==', 'VEVYVA==', settings)).toEqual(['DQo=DQo=QkFSUw==', 'VEVYVA==DQo=DQo='])
  expect(labelPrintout('QkFSUw=='.repeat(2), ['VEVYVA=='], settings)).toEqual(['DQo=DQo=QkFSUw==QkFS', 'Uw==', 'VEVYVA=='])
})
