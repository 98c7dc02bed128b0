import { expect, test } from 'vitest'
import { operatorOptions } from '#src/app/document/storeLists.ts'

test('a form that an earlier release has kept names whose document it is as the staff know him, also when he has left', () => {
  const staff = [{ id: 1, name: '王店长' }, { id: 7, name: '阿强', hasLeft: true }]
  expect(operatorOptions(staff, { OperatorID: 7 }, true)).toEqual([{ id: 7, name: '阿强' }, staff[0]])
})
