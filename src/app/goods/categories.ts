import type { ProductType } from '#model/goods.ts'
import { textOverflow, translateTxt } from '#src/app/language.ts'
import { txt } from '#src/utils/txt.ts'

/** Ids for choices that aren't categories of the store. */
export const allGoods = -1
export const frequentGoods = -2
export const withoutCategory = 0

/** Shown above the store's own categories. */
export const fixedCategories = txt([{ id: allGoods, text: '全部类别' }, { id: withoutCategory, text: '未归类' }])

/** Short enough to fit before the search text in the search field. */
export const categoryName = (types: readonly ProductType[], id: number) =>
  textOverflow(types.find(({ ProductTypeID }) => ProductTypeID === id)?.ProductTypeName, 6)
  ?? translateTxt(fixedCategories.find(fixed => fixed.id === id)?.text ?? '全部类别')

const childrenOf = (types: readonly ProductType[], id: number) => types.filter(({ ParentID }) => ParentID === id)

/** The ids of a category and of all categories below it, on any level. */
export const withSubcategories = (types: readonly ProductType[], id: number): number[] =>
  id === withoutCategory ? [id] : [id, ...childrenOf(types, id).flatMap(({ ProductTypeID }) => withSubcategories(types, ProductTypeID))]

interface ShownCategory extends ProductType {
  /** 0 = top level. */
  level: number
}

/** Orders products or categories from A to Z. */
export const compareInitials = ({ Initials: a = '' }: { Initials?: string }, { Initials: b = '' }: { Initials?: string }) =>
  a < b ? -1 : Number(a > b)

/** Categories without a parent, or whose parent was deleted. */
const topLevelCategories = (types: readonly ProductType[]) => {
  const ids = new Set(types.map(({ ProductTypeID }) => ProductTypeID))
  return types.filter(({ ParentID }) => !ids.has(ParentID))
}

/** The categories of the top level, from A to Z. The chosen one and those above it are open, so that their subcategories are shown too. */
export const categoriesExpandedTo = (types: readonly ProductType[], chosenID: number): ShownCategory[] => {
  const isOpen = (id: number) => withSubcategories(types, id).includes(chosenID)
  const shown = (list: readonly ProductType[], level: number): ShownCategory[] => list.flatMap(type =>
    [{ ...type, level }, ...isOpen(type.ProductTypeID) ? shown(childrenOf(types, type.ProductTypeID), level + 1) : []])
  return shown(topLevelCategories(types).sort(compareInitials), 0)
}

export interface CategoryRow extends ShownCategory {
  hasSubcategories: boolean
}

/** All categories from A to Z. Subcategories are only there if `isOpen` returns true for their parent. */
export const categoryRows = (types: readonly ProductType[], isOpen: (id: number) => boolean, levels = Infinity) => {
  const childrenByParent = Map.groupBy(types, ({ ParentID }) => ParentID)
  const rows = (list: readonly ProductType[], level: number): CategoryRow[] => list.toSorted(compareInitials).flatMap(type => {
    const children = level + 1 < levels ? childrenByParent.get(type.ProductTypeID) ?? [] : []
    return [{ ...type, level, hasSubcategories: children.length > 0 }, ...isOpen(type.ProductTypeID) ? rows(children, level + 1) : []]
  })
  return rows(topLevelCategories(types), 0)
}
