import type { ProductType } from '#model/goods.ts'
import { initials } from '#src/utils/initials.ts'
import { comparisonSize } from '#src/utils/lists.ts'

/** What can be chosen besides the store's own categories. */
export const allGoods = -1
export const oftenGoods = -2
export const withoutCategory = 0

const childrenOf = (types: readonly ProductType[], id: number) => types.filter(({ ParentID }) => ParentID === id)

/** The ids of a category and of all that stand under it. */
export const withBelow = (types: readonly ProductType[], id: number): number[] =>
  id === withoutCategory ? [id] : [id, ...childrenOf(types, id).flatMap(({ ProductTypeID }) => withBelow(types, ProductTypeID))]

export interface ShownCategory extends ProductType {
  /** 0 on the top level. */
  level: number
}

/** The top level from A to Z; under the chosen category, and under those above it, stands what they hold. */
export const shownCategories = (types: readonly ProductType[], chosen: number) => {
  const isOpen = (id: number) => withBelow(types, id).includes(chosen)
  const shown = (list: readonly ProductType[], level: number): ShownCategory[] => list.flatMap(type =>
    [{ ...type, level }, ...isOpen(type.ProductTypeID) ? shown(childrenOf(types, type.ProductTypeID), level + 1) : []])
  const ids = new Set(types.map(({ ProductTypeID }) => ProductTypeID))
  const top = types.filter(({ ParentID }) => !ids.has(ParentID)).map(type => ({ ...type, Initials: initials(type.ProductTypeName) }))
  return shown(top.sort(comparisonSize('Initials')), 0)
}
