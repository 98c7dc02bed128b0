import { categoryLevels, type ProductType } from '#model/goods.ts'
import { txt } from '#src/utils/txt.ts'

/** The ids from the top category down to this one. Empty for 0, the top level. */
const pathFromTop = (types: readonly ProductType[], id: number): number[] => {
  const type = types.find(({ ProductTypeID }) => ProductTypeID === id)
  return type ? [...pathFromTop(types, type.ParentID), id] : []
}

/** The `Path` of a category below `parentID`, such as `,1,2,3,`. */
export const buildIDPath = (types: readonly ProductType[], parentID: number) => {
  const path = pathFromTop(types, parentID)
  return path.length ? `,${path.join(',')},` : ''
}

/** How many levels a category and its subcategories take: 1 = it has none. */
const countSubtreeLevels = (types: readonly ProductType[], id: number): number =>
  1 + Math.max(0, ...types.filter(({ ParentID }) => ParentID === id).map(({ ProductTypeID }) => countSubtreeLevels(types, ProductTypeID)))

/** Why a category can't be moved below the category `parentID`. */
export const parentRefusal = (types: readonly ProductType[], { ProductTypeID, ParentID }: ProductType, parentID: number) => {
  if (parentID === ProductTypeID) return txt('siml_gdsCatg自身')
  const path = pathFromTop(types, parentID)
  if (path.includes(ProductTypeID)) return txt('不能选择类别的子类别作为上级类别')
  const isMove = parentID !== 0 && parentID !== ParentID
  return isMove && path.length + countSubtreeLevels(types, ProductTypeID) > categoryLevels ? txt('分类不能超过5级') : undefined
}
