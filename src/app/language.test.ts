import { expect, test, vi } from 'vitest'
import { formatNumToUnit, setLargeNumberFormat } from '#src/utils/numbers.ts'
import { changeLanguage } from './changeLanguage.ts'
import {
  bracketTxt, detailTxt, fillTxt, getLanguage, initLanguage, labelTxt, prefixNamesTxt, quantityTxt, textDirectionOf, textOverflow,
  translateTxt,
} from './language.ts'

const { stored, page, toasts } = vi.hoisted(() => ({ stored: new Map<string, unknown>(), page: { lang: '' }, toasts: new Array<string>() }))

vi.mock('#src/runtime/dialogs.ts', () => ({ showToast: (text: string) => toasts.push(text) }))
vi.mock('#src/runtime/storage.ts', () => ({
  storage: { get: (key: string) => stored.get(key), set: (key: string, value: unknown) => stored.set(key, value) },
}))
vi.mock('#src/static/lang/en_US.ts', () => ({ languageMap: { 修改成功: 'Changed', 取消: '', siml_单位瓶: 'bottle', '{}收入': 'Income ({})' } }))
vi.mock('#src/static/lang/vi_VN.ts', () => { throw new Error('offline') })
vi.stubGlobal('document', { documentElement: page })

test('the first start uses Chinese, whatever the phone\'s own language is, and stores this choice', async () => {
  await initLanguage()
  expect(stored.get('Language')).toBe('zh_CN')
  expect(['siml_修改重登', '保存成功', 'constructor', ''].map(translateTxt)).toEqual(['修改密码成功，请重新登录', '保存成功', 'constructor', ''])
  expect([fillTxt('{}收入', '现金'), quantityTxt(2, '瓶')]).toEqual(['现金收入', '2瓶'])
  expect(['一二三四', '一二三', '一二3号店', '13700000000', 'Thomasina', 'Thomas Lee', undefined].map(name => textOverflow(name, 3)))
    .toEqual(['一二三...', '一二三', '一二3...', '137000...', 'Thomasina', 'Thomas...', undefined])
})

test('a chosen language applies immediately and after a restart; texts without a translation stay Chinese', async () => {
  await changeLanguage('en_US')
  expect([toasts.pop(), stored.get('Language'), getLanguage().name]).toEqual(['Changed', 'en_US', 'English'])
  expect(['取消', '保存', 'siml_核对密码'].map(translateTxt)).toEqual(['取消', '保存', '修改失败，请核对输入密码'])
  expect([fillTxt('{}收入', '现金'), quantityTxt(2, '瓶'), quantityTxt(2, '桶'), quantityTxt(2)])
    .toEqual(['Income (现金)', '2 bottle', '2 桶', '2'])
  expect(prefixNamesTxt(['Glue', 'Tape'], '修改成功')).toBe('Glue, Tape: Changed')
  expect([62_832_000, 1_483_148_900].map(formatNumToUnit)).toEqual(['62\u00A0832\u00A0000.00', '1\u00A0483.15M'])
  // In languages with spaces between words, names aren't shortened: those of two branches may differ only at the end.
  expect(textOverflow('Tạp hóa Đặng Thị Mai, Quận 3', 3)).toBe('Tạp hóa Đặng Thị Mai, Quận 3')
  await changeLanguage('zh_UEY')
  expect(page).toEqual({ lang: 'ug' })
  // Without the invisible direction marks, a date would read 25-12-2026, and a minus would follow its number.
  expect(detailTxt('门店ID', '10001')).toBe('دۇكان ID: \u206810001\u2069')
  expect([labelTxt('日期'), bracketTxt('مال', -3)]).toEqual(['چېسلا: ', 'مال (\u2068-3\u2069)'])
  stored.set('Language', 'en_US')
  await initLanguage()
  expect([translateTxt('修改成功'), page.lang]).toEqual(['Changed', 'en'])
})

test.each([
  ['نان 5kg', 'rtl'],
  ['Nescafé قەھۋە 100g', 'rtl'],
  ['可乐 كولا', 'ltr'],
  ['Keeper: \u2067ئالىم\u2069', 'ltr'],
])('the text "%s" has the direction %s', (text, direction) => expect(textDirectionOf(text)).toBe(direction))

test('the app keeps its language if the pack of a new one can\'t be loaded', async () => {
  await changeLanguage('vi_VN')
  expect([toasts.pop(), stored.get('Language'), getLanguage().value]).toEqual(['修改失败', 'en_US', 'en_US'])
})

test('an unknown language code in the storage leads to Chinese', async () => {
  stored.set('Language', 'xx')
  await initLanguage()
  expect([getLanguage().value, translateTxt('修改成功')]).toEqual(['zh_CN', '修改成功'])
})

test('the number 2.375 is written 2,375 within a sentence if the language separates thousands by a point', () => {
  setLargeNumberFormat({ unit: 1_000_000, name: 'tr', withoutCents: true })
  expect(fillTxt('{}收入', 2.375)).toBe('2,375收入')
})
