/** Adds each item to the `children` of its parent, and returns the items without a parent. */
export const createTree = <T extends { children?: T[] }>(list: T[], id: keyof T, parentID: keyof T) => {
  const byID = new Map(list.map(item => [item[id], item]))
  for (const item of list) delete item.children
  return list.filter(item => {
    const parent = byID.get(item[parentID])
    if (parent) (parent.children ??= []).push(item)
    return !parent
  })
}

/** For `sort`: compares a field of two records, ascending. Values of different types are grouped by type, missing ones come last. */
export const comparisonSize = <K extends PropertyKey>(ascendingField: K) =>
  (a: Partial<Record<K, unknown>>, b: Partial<Record<K, unknown>>) => compareValues(a[ascendingField], b[ascendingField])

/** For `sort`: compares a field of two records, descending. */
export const comparisonSizeBig = <K extends PropertyKey>(descendingField: K) =>
  (a: Partial<Record<K, unknown>>, b: Partial<Record<K, unknown>>) => compareValues(b[descendingField], a[descendingField])

const compareValues = (a: unknown, b: unknown) => {
  if (a === b) return 0
  if (typeof a === 'number' && typeof b === 'number') return a - b
  const [left, right] = typeof a === typeof b ? [String(a), String(b)] : [typeof a, typeof b]
  return left < right ? -1 : 1
}

/** Sorts `list` itself by a field. Returns one item for each value, without empty texts, 0 and negative numbers. */
export const arrayDuplicateRemoval = <K extends PropertyKey, T extends Partial<Record<K, unknown>>>(list: T[], uniqueField: K): T[] => {
  let last = '0'
  return list.sort(comparisonSize(uniqueField)).filter(item => {
    const value: unknown = item[uniqueField]
    if (value === '' || String(value) === last || typeof value === 'number' && value < 0) return false
    last = String(value)
    return true
  })
}

const isEmpty = (entry: unknown) => !entry && !Number.isNaN(entry) || Array.isArray(entry) && !entry.length

/** Removes the empty entries from `mutableList` itself: empty texts and lists, 0, false, null and undefined. */
export const filterEmptyArray = <T>(mutableList: T[]) => {
  mutableList.splice(0, mutableList.length, ...mutableList.filter(entry => !isEmpty(entry)))
  return mutableList
}

export const onlyShowName = <T extends { name?: string }>(name: string, list: T[]) => list.filter(entry => entry.name === name)

/** A deep copy; also works for Vue's reactive objects. */
export const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value))

interface StockLine {
  ProductID: number | string
  Amount: number | string
}

/** Subtracts the quantities in the lines of a document from the stock of the products. */
export const hanldProductStorage = <T extends { ProductID: number | string, Amount: number }>(mutableStock: T[], lines: StockLine[]) => {
  const moved = new Map<string, number>()
  for (const { ProductID, Amount } of lines) moved.set(String(ProductID), (moved.get(String(ProductID)) ?? 0) + Number(Amount))
  for (const item of mutableStock) item.Amount = Number((item.Amount - (moved.get(String(item.ProductID)) ?? 0)).toFixed(4))
  return mutableStock
}
