import { expect, test } from 'vitest'
import { operatorOptions } from '#src/app/document/storeLists.ts'

test('a form that an older release has stored shows the name of its operator, even if they have left the store', () => {
  const staff = [{ id: 1, name: '王店长' }, { id: 7, name: '阿强', hasLeft: true }]
  expect(operatorOptions(staff, { OperatorID: 7 }, true)).toEqual([{ id: 7, name: '阿强' }, staff[0]])
})
