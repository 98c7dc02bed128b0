import { expect, it } from 'vitest'
import { contactIn, storedName, typedName } from './partyRules.ts'

it.each([
  ['Li Lei #1 (East)', 'Li Lei #1 (East)', false],
  ['Li@', 'Li', true],
  ['李雷，', '李雷', true],
  ['Li!𝌆', 'Li!', true],
  ['Li`', 'Li', true],
  ['李雷😀', '', true],
  ['李雷★', '李雷★', false],
])('keeps of a typed name what it may hold: %s', (typed, kept, isRefused) => {
  const { text, refusal } = typedName(typed, '`')
  expect([text, refusal !== undefined]).toEqual([kept, isRefused])
})

const none = { Linkman: '', Mobile: '', Address: '', Tel: '' }
it.each([
  ['李雷，13812345678，杭州市文三路1号', { ...none, Linkman: '李雷', Mobile: '13812345678', Address: '杭州市文三路1号' }],
  ['李雷，13812345678，杭州市 文三路1号院', { ...none, Address: '李雷，13812345678，杭州市' }],
  ['+8613812345678 0571-8888888 阿·雷', { ...none, Linkman: '阿·雷', Mobile: '13812345678', Tel: '0571-8888888' }],
  ['0571-88888888', none],
])('reads a contact out of a copied text: %s', (text, contact) => {
  expect(contactIn(text)).toEqual(contact)
})

it('takes the blanks out of a name, unless its words stand apart or it stood there before', () => {
  expect([storedName('张 三'), storedName('Chị  Lan ', '', true), storedName('Chị Lan', 'Chị Lan')]).toEqual(['张三', 'Chị Lan', 'Chị Lan'])
})
