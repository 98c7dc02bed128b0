/*
 * Checks the rules for names, short codes and copied contacts with tables of inputs and expected
 * results. Each group calls one function directly, and they share no state.
 */
import { expect, it } from 'vitest'
import { parseContact, codeFromInitials, normalizeName, filterTypedName } from './partyRules.ts'

// The last character goes, not the forbidden one: "Li!𝌆" keeps its "!" and loses 𝌆, which counts
// as one character despite its two UTF-16 units. The backtick is refused only because the test
// passes it as an extra forbidden character.
it.each([
  ['Li Lei #1 (East)', 'Li Lei #1 (East)', false],
  ['Li@', 'Li', true],
  ['李雷，', '李雷', true],
  ['Li!𝌆', 'Li!', true],
  ['Li`', 'Li', true],
  ['李雷😀', '', true],
  ['李雷★', '李雷★', false],
])('of the typed text "%s", the field of a name keeps "%s" (an emoji empties it; a notice is shown: %s)', (typed, kept, isRefused) => {
  const { text, refusal } = filterTypedName(typed, '`')
  expect([text, refusal !== undefined]).toEqual([kept, isRefused])
})

// In "王路", 路 looks like part of an address. As the other text does too, the fallback for two to
// four Chinese characters picks it as the name. The number 518000 goes to the address, since a
// phone number needs at least seven characters.
it.each([
  ['李雷，13812345678，杭州市 文三路1号', { Linkman: '李雷', Mobile: '13812345678', Address: '杭州市 文三路1号' }],
  ['+8613812345678 0571-8888888 阿·雷', { Linkman: '阿·雷', Mobile: '13812345678', Tel: '0571-8888888' }],
  ['李雷 浙江省 杭州市 13812345678', { Linkman: '李雷', Mobile: '13812345678', Address: '浙江省 杭州市' }],
  ['ZhangXX,13812345678,KejiRoad1', { Linkman: 'ZhangXX', Mobile: '13812345678', Address: 'KejiRoad1' }],
  ['Bob Builder 13800000011 5 Mill Road', { Linkman: 'Bob Builder', Mobile: '13800000011', Address: '5 Mill Road' }],
  ['Trương Hoa, 0903123456, số 1 đường Khoa Kỹ, Huế', { Linkman: 'Trương Hoa', Mobile: '0903123456', Address: 'số 1 đường Khoa Kỹ,Huế' }],
  ['张三 138 1234 5678 杭州市文三路1号', { Linkman: '张三', Mobile: '13812345678', Address: '杭州市文三路1号' }],
  ['张三 +86 138 1234 5678 518000 广东省深圳市', { Linkman: '张三', Mobile: '13812345678', Address: '518000 广东省深圳市' }],
  ['Chị Lan 0903 123 456 12 Lê Lợi', { Linkman: 'Chị Lan', Mobile: '0903123456', Address: '12 Lê Lợi' }],
  ['王路，13812345678，杭州市文三路1号', { Linkman: '王路', Mobile: '13812345678', Address: '杭州市文三路1号' }],
  ['张三 \u202a13812345678\u202c 杭州市文三路1号', { Linkman: '张三', Mobile: '13812345678', Address: '杭州市文三路1号' }],
  ['0571-88888888', {}],
])('the copied text "%s" gives the contact %j (a number alone gives none)', (text, contact) => {
  expect(parseContact(text)).toEqual(contact)
})

it('a name is saved without blanks, unless the language puts them between words or the old name had some', () => {
  // The third name equals the old one and is returned as it is. The fourth differs, but the blank
  // in the old name protects its own.
  expect([
    normalizeName('张 三'),
    normalizeName('Chị  Lan ', '', true),
    normalizeName('Chị Lan', 'Chị Lan'),
    normalizeName('Chị Lan', 'Chị Lan Anh'),
  ]).toEqual(['张三', 'Chị Lan', 'Chị Lan', 'Chị Lan'])
})

it.each([
  ['重庆火锅（东店）', 'CQHGDD'], ['Bob Builder #1', 'BOBBUILDER1'], ['Chị Lan', 'CHILAN'],
])('the name %s gets the short code %s', (name, code) => {
  expect(codeFromInitials(name)).toBe(code)
})
