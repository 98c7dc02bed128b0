import { isStoredCustomer } from '#src/app/walkIns.ts'
import type { CartLine, ChosenCustomer } from '#src/runtime/handovers.ts'
import { storage } from '#src/runtime/storage.ts'

/** Each kind of document has a list of its own for each warehouse. */
export const oftenGoodsName = (kind: string, warehouseID: number | string) => `${kind}_${warehouseID}`

/** Adds the goods of a saved document that the list doesn't hold yet. */
export const rememberGoods = (name: string, lines: readonly CartLine[]) => {
  const lists = storage.get('oftenGoods') ?? {}
  const known = lists[name] ?? []
  const fresh = lines.filter((line, place) =>
    ![...known, ...lines.slice(0, place)].some(({ ProductID }) => ProductID === line.ProductID))
  if (fresh.length) storage.set('oftenGoods', { ...lists, [name]: [...known, ...fresh] })
}

/** Puts a customer first among those who were sold to. */
export const rememberCustomer = (customer: ChosenCustomer) => {
  if (!isStoredCustomer(customer)) return
  const others = (storage.get('oftenGuestInfo') ?? []).filter(({ CustomerID }) => CustomerID !== customer.CustomerID)
  storage.set('oftenGuestInfo', [customer, ...others])
}
