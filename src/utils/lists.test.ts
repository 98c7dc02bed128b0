import { expect, test } from 'vitest'
import { arrayDuplicateRemoval, comparisonSizeBig, createTree, filterEmptyArray, hanldProductStorage } from './lists.ts'

interface Category {
  ID: number
  ParentID: number
  children?: Category[]
}

test('createTree puts categories under their parents, and returns the same tree if it runs again on the same list', () => {
  const list: Category[] = [{ ID: 1, ParentID: 0 }, { ID: 2, ParentID: 1 }, { ID: 3, ParentID: 1 }, { ID: 4, ParentID: 9 }]
  createTree(list, 'ID', 'ParentID')
  expect(createTree(list, 'ID', 'ParentID')).toEqual([
    { ID: 1, ParentID: 0, children: [{ ID: 2, ParentID: 1 }, { ID: 3, ParentID: 1 }] },
    { ID: 4, ParentID: 9 },
  ])
})

test('arrayDuplicateRemoval returns one record for each value of a field, leaves out records with the value 0, and also sorts the original list', () => {
  const labels = [3, 1, 3, 0, 2].map(ID => ({ ID }))
  expect(arrayDuplicateRemoval(labels, 'ID')).toEqual([{ ID: 1 }, { ID: 2 }, { ID: 3 }])
  expect(labels.map(({ ID }) => ID)).toEqual([0, 1, 2, 3, 3])
  expect(labels.sort(comparisonSizeBig('ID')).map(({ ID }) => ID)).toEqual([3, 3, 2, 1, 0])
})

test('filterEmptyArray removes empty texts, 0, null, undefined and empty lists from the original list', () => {
  const list = ['', 0, '0', null, { ID: 1 }, [], undefined]
  filterEmptyArray(list)
  expect(list).toEqual(['0', { ID: 1 }])
})

test('hanldProductStorage subtracts the quantities in a document\'s lines from the stock of the products, without floating-point errors', () => {
  const goods = [{ ProductID: 1, Amount: 10 }, { ProductID: 2, Amount: 0.3 }]
  hanldProductStorage(goods, [{ ProductID: '1', Amount: 3 }, { ProductID: 1, Amount: '2' }, { ProductID: 2, Amount: 0.1 }])
  expect(goods.map(({ Amount }) => Amount)).toEqual([5, 0.2])
})
