/*
 * Searches built-in Chinese names by what users type in their own language, and expects exactly
 * the listed names in their order. The active language is shared by all tests, so each one
 * activates its own and Chinese is restored afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { searchNames, activateLanguage, translateTxt } from './language.ts'

vi.stubGlobal('document', { documentElement: {} })
afterEach(() => activateLanguage('zh_CN'))

const customers = ['零售客户', '批发客户']
const supplier = '零散供应商'

// Typed accents must match, missing ones needn't: "le" finds "lẻ", but "Lê" doesn't. In
// Vietnamese, English and Uyghur a match starts at a word, so "mer" misses "customer"; in Chinese
// "户" matches inside a name. A blank search finds nothing.
test.each([
  ['vi_VN', ['Hà', 'ha', 'Lê', 'ẻ'], []],
  ['vi_VN', ['Khách', 'khach', 'KHÁCH'.normalize('NFD')], customers],
  ['vi_VN', ['Khách lẻ', 'khach le', 'khách le', 'khachle'], ['零售客户']],
  ['vi_VN', ['lẻ', 'le'], ['零售客户', supplier]],
  ['en_US', ['Tom', 'mer', 'R.E', 'C&U'], []],
  ['en_US', ['customer', 'Cust'], customers],
  ['zh_UEY', ['خېرىدار', 'خېریدار'], customers],
  ['zh_UEY', ['دار'], []],
  ['zh_TW', ['客戶', '戶'], customers],
  ['zh_CN', ['客户', '户'], customers],
  ['zh_CN', ['kh', 'LSKH', ' '], []],
] as const)('in %s, a search for any of %j finds the built-in names %j', async (language, searches, names) => {
  await activateLanguage(language)
  for (const search of searches) expect(searchNames(search, [...customers, supplier]), search).toEqual(names)
})

test('a search finds a name by the word after its hyphen', async () => {
  await activateLanguage('zh_UEY')
  for (const search of ['توك', 'سۇ-توك', 'سۇ توك']) expect(searchNames(search, ['水电费', '运费'], translateTxt), search).toEqual(['水电费'])
})
