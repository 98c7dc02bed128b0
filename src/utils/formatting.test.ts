/*
 * Checks the texts that screens show for amounts, counts, names, labels and times. The tables hold
 * results that were calculated while the tests were being collected, with the number format that
 * applies at the start. Only the last test changes this format, which then stays in force for
 * later calls: a test added after it must set the format it needs.
 */
import { expect, test } from 'vitest'
import { formatDate, formatDatetime } from '#src/utils/dates.ts'
import { filterSaleLabelBGColor, getAccountString, getCustomerTypeName, getOrderType, getStaffName } from '#src/utils/names.ts'
import {
  changeTwoDecimal, countToUnit, formatNumber, formatNumToUnit, formInt, groupDigits, toPlainMoney, setLargeNumberFormat, weightToUnit,
} from '#src/utils/numbers.ts'
import { removeComma } from '#src/utils/texts.ts'

// An amount of exactly 1,000,000 is still shown in full, since only larger ones get the unit.
// Small weights keep their third decimal, unlike money.
test.each([
  ['the amount 1,000,000', '1000000.00', formatNumToUnit(1_000_000)],
  ['the amount 1,500,000', '150.00万', formatNumToUnit('1500000')],
  ['the amount -2,000,000', '-200.00万', formatNumToUnit(-2_000_000)],
  ['the weight 1.535', '1.535', weightToUnit(1.535)],
  ['the weight 1,500,000', '150.00万', weightToUnit(1_500_000)],
  ['the whole number 12,345', '1.23万', formInt(12_345)],
  ['the whole number in 10000.9箱', '10000', formInt('10000.9箱')],
  ['the negative whole number -50,000, which gets a unit only below -10,000,000,', '-50000', formInt(-50_000)],
  ['the kind of document xsdd', '销售订单', getOrderType('xsdd')],
  ['the unknown kind of document PDD', '未知单据类型', getOrderType('PDD')],
  ['the customer type 0', '零售', getCustomerTypeName(0)],
  ['the colour of the first label', '#FE5A59', filterSaleLabelBGColor(1)],
  ['the colour of the label "1", a text instead of a number,', '#00A1E9', filterSaleLabelBGColor('1')],
  ['the text "苹果，梨，" with a comma at its end', '苹果，梨', removeComma('苹果，梨，')],
  ['the time 2024/5/3 9:05:07', '2024-05-03 09:05', formatDatetime('2024/5/3 9:05:07')],
  ['the time 2024-05-03T10:20:30', '2024-05-03 10:20', formatDatetime('2024-05-03T10:20:30')],
  ['the day 20240503', '2024/05/03', formatDate(20240503)],
  ['the day 2024-05-03', '2024-05-03', formatDate('2024-05-03')],
])('%s is shown as %j', (_, expected, shown) => {
  expect(shown).toBe(expected)
})

// An empty kind of document gives undefined, while an unknown one gets a text of its own in the
// table above.
test.each([
  ['an empty amount', formatNumToUnit(''), ''],
  ['a whole number from a text without digits', formInt('abc'), ''],
  ['an empty kind of document', getOrderType(''), undefined],
  ['the unknown customer type 3', getCustomerTypeName(3), ''],
  ['the customer type "0", a text instead of a number', getCustomerTypeName('0'), ''],
])('nothing is shown for %s', (_, shown, expected) => {
  expect(shown).toBe(expected)
})

test('the name of a payment account or employee is found by an id that is a number or a text; if two records have this id, the last one counts', () => {
  const accounts = [
    { SettleAccountID: 0, SettleAccountName: '无' },
    { SettleAccountID: 3, SettleAccountName: '旧' },
    { SettleAccountID: 3, SettleAccountName: '现金' },
  ]
  // Id 0 means that no account was chosen, so the record with this id isn't looked up. An unknown
  // id and a missing list give an empty text too.
  expect([getAccountString('3', accounts), getAccountString(0, accounts), getAccountString(9, accounts), getAccountString(3)])
    .toEqual(['现金', '', '', ''])
  // For employees, 0 is an id like others.
  expect(getStaffName(0, [{ UserID: 0, UserName: '店长' }])).toBe('店长')
})

test('large numbers are shown with a unit, such as 1500.00K, or in full, depending on the language', () => {
  // The first amount is just below 1,000,000 and the last one above 1,000,000,000, so they lie on
  // different sides of the limits set below.
  const told = [999_999.5, 1_500_000, 2_843_237.4, 4_805_207_750.4]
  const figures = () => [...told.map(formatNumToUnit), formInt(12_345), changeTwoDecimal(-46_000), groupDigits(-0.1234)]
    .map(figure => figure.replace(/\u00A0/g, ' '))
  setLargeNumberFormat({ unit: 1000, name: 'K' })
  // 12,345 / 1000 = 12.345 is rounded up to 12.35. `changeTwoDecimal` adds no unit, even to
  // -46,000.
  expect(figures()).toEqual(['999999.50', '1500.00K', '2843.24K', '4805207.75K', '12.35K', '-46000.00', '-0.1234'])
  setLargeNumberFormat({ unit: 1000, name: 'K', inFullTo: Infinity })
  // With no upper limit, the unit isn't used, and thousands are grouped instead.
  expect(figures()).toEqual(['999 999.50', '1 500 000.00', '2 843 237.40', '4 805 207 750.40', '12 345', '-46 000.00', '-0.1234'])
  setLargeNumberFormat({ unit: 1_000_000, name: 'tr', inFullTo: 1_000_000_000, withoutCents: true })
  // Without cents, 999,999.5 is rounded to 1 000 000. Only the amount beyond `inFullTo` gets the
  // unit: 4,805,207,750.4 / 1,000,000 is about 4 805,21.
  expect(figures()).toEqual(['1 000 000', '1 500 000', '2 843 237', '4 805,21tr', '12 345', '-46 000', '-0,1234'])
  // In this format a point separates thousands, so 60.375 would be read as sixty thousand.
  expect([60.375, 12_000].map(formatNumber)).toEqual(['60,375', '12\u00A0000'])
  // Money loses its cents at 23,790.6 but keeps them at 790.6; a count keeps its decimals.
  expect([formatNumToUnit(23_790.6), countToUnit(23_790.6), formatNumToUnit(790.6)]).toEqual(['23\u00A0791', '23\u00A0790,60', '790,60'])
  // Plain money ignores the format: no grouping, and a point before the cents.
  expect([46_000, 1.5].map(toPlainMoney)).toEqual(['46000', '1.50'])
})
