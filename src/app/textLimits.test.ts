/*
 * Checks the length limits, which depend on the language and the kind of text, and the translated
 * notice for texts that exceed them.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { activateLanguage } from './language.ts'
import { lengthRefusal } from './textLimits.ts'

vi.stubGlobal('document', { documentElement: {} })
afterEach(() => activateLanguage('zh_CN'))

// The stored name has 34 characters, so 33 pass despite the limit of 30, but 35 don't.
test.each([
  ['zh_CN', 'goodsName', 30, '', undefined],
  ['zh_TW', 'goodsName', 31, '', '內容太長，最多30個字'],
  ['zh_CN', 'goodsName', 33, 'Sữa tươi tiệt trùng Vinamilk 180ml', undefined],
  ['zh_CN', 'goodsName', 35, 'Sữa tươi tiệt trùng Vinamilk 180ml', '内容太长，最多30个字'],
  ['vi_VN', 'goodsName', 90, '', undefined],
  ['en_US', 'goodsName', 91, '', 'The text is too long. The limit is 90 characters.'],
  ['en_US', 'itemName', 21, '', 'The text is too long. The limit is 20 characters.'],
  ['vi_VN', 'lineText', 101, '', 'Nội dung quá dài, tối đa 100 ký tự'],
] as const)('a text may be as long as the limit or the stored text: in %s, a %s of %i characters that replaces "%s" gets the notice %s', async (language, kind, length, stored, refusal) => {
  await activateLanguage(language)
  // The added space must not count: otherwise 30 letters would already be refused.
  expect(lengthRefusal(`${'a'.repeat(length)} `, kind, { stored })).toBe(refusal)
})
