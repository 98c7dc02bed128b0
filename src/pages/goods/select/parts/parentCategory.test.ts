/*
 * Checks moves within a small category tree, and the paths built from it. Every `Path` in the tree
 * is stale, so results can only come from the parent ids.
 */
import { expect, test } from 'vitest'
import type { ProductType } from '#model/goods.ts'
import { parentRefusal, buildIDPath } from './parentCategory.ts'

/** The category tree: 1 › 2 › 3 › 4, 5 › 6, and 7. */
const types = [[1, 0], [2, 1], [3, 2], [4, 3], [5, 0], [6, 5], [7, 0]]
  .map(([ProductTypeID = 0, ParentID = 0]): ProductType => ({
    ProductTypeID, ParentID, ProductTypeName: '', Path: 'stale', StoreID: 0, CompanyID: 0,
  }))

test('a category can be moved together with its subcategories, but not below itself and not deeper than five levels', () => {
  // Cases without a third value are allowed. Category 2 brings three levels: below 6 that makes 2
  // + 3 = 5, which is refused, below 5 only 1 + 3 = 4.
  const cases: [id: number, parentID: number, refusal?: string][] = [
    [2, 2, 'siml_gdsCatg自身'],
    [2, 4, '不能选择类别的子类别作为上级类别'],
    [2, 6, '分类不能超过5级'],
    [2, 5],
    [5, 2],
    [5, 3, '分类不能超过5级'],
    [7, 3],
    [4, 3],
    [2, 0],
  ]
  for (const [id, parentID, refusal] of cases) {
    const edited = types.find(({ ProductTypeID }) => ProductTypeID === id)
    expect([id, parentID, edited && parentRefusal(types, edited, parentID)]).toEqual([id, parentID, refusal])
  }
  expect([0, 1, 3].map(id => buildIDPath(types, id))).toEqual(['', ',1,', ',1,2,3,'])
})
