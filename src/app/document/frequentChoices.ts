import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { storage } from '#src/runtime/storage.ts'
import type { CartLine } from './cart.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The ids of products in saved documents, by `oftenGoodsKey`: the picker offers these products separately. */
    oftenGoods: Partial<Record<string, number[]>>
    /** Customers of saved sales, the latest first. */
    oftenGuestInfo: ChosenCustomer[]
  }
}

/** Each kind of document has a list of its own for each warehouse. */
export const oftenGoodsKey = (kind: string, warehouseID: number | string) => `${kind}_${warehouseID}`

/** Adds the products of a saved document to the frequent ones of its kind and warehouse. */
export const rememberGoods = (key: string, lines: readonly Pick<CartLine, 'ProductID'>[]) => {
  const lists = storage.get('oftenGoods')
  storage.set('oftenGoods', { ...lists, [key]: [...new Set([...lists?.[key] ?? [], ...lines.map(({ ProductID }) => ProductID)])] })
}

/** Moves a customer to the top of the recent ones. */
export const rememberCustomer = (customer: ChosenCustomer) => {
  if (!isStoredCustomer(customer)) return
  const others = (storage.get('oftenGuestInfo') ?? []).filter(({ CustomerID }) => CustomerID !== customer.CustomerID)
  storage.set('oftenGuestInfo', [customer, ...others])
}
