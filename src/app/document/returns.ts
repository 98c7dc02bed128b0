import type { OrderLine } from '#model/document.ts'
import { sumAmountsByProduct, type Returnable } from '#model/returns.ts'
import { isStoredParty, type Party } from '#src/app/parties/party.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import type { ButtonTag, Hover } from './billingLinks.ts'
import type { ReturnStart, SourceLine } from './cart.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { withGoodsMoney } from './lines.ts'
import { findWarehouseByID } from './storeLists.ts'

/** Lines of a sale or purchase, with the quantities that can still be returned. */
const returnableLines = (items: readonly BillLine[], { Lines }: Returnable) => items.flatMap(line => {
  const count = Lines.find(({ OrderProductID }) => OrderProductID === line.OrderProductID)?.Amount
  return count
    ? [{ ...count === line.count ? line : withGoodsMoney({ ...line, count }), OrderProductID: undefined, OldAmount: undefined }]
    : []
})

/** How many pieces of each product a return may have: what is left to return, or what the saved return already has if that is more. */
export const returnLimits = ({ returnable }: GoodsForm, savedLines: readonly OrderLine[] = []): SourceLine[] | undefined => {
  if (!returnable) return undefined
  const limits = sumAmountsByProduct(returnable.Lines)
  for (const [ProductID, Amount] of sumAmountsByProduct(savedLines)) limits.set(ProductID, Math.max(Amount, limits.get(ProductID) ?? 0))
  return [...limits].map(([ProductID, count]) => ({ ProductID, count }))
}

/** Products go back to the warehouse of their document, or to the main one if that warehouse is out of use. */
const warehouseIDInUseOrMain = (WarehouseID: number) => {
  const warehouses = storage.get('warehouseList') ?? []
  return (findWarehouseByID(warehouses, WarehouseID) ?? findWarehouseByID(warehouses, 0))?.WarehouseID ?? WarehouseID
}

/** Opens a new return with all that can still be returned of a sale or purchase. False if nothing is left. */
export const startReturn = (
  form: GoodsForm,
  party: Party,
  start: Omit<ReturnStart, 'WarehouseID'>,
  query: { hover: Hover, saleButtonTag?: ButtonTag, purchaseButtonTag?: ButtonTag },
) => {
  const { returnable } = start
  const lines = returnableLines(form.items, returnable)
  if (!lines.length) return false
  storage.set('shopping', { count: sum(lines.map(({ count }) => count)), money: returnable.TotalPrice })
  storage.set('shoppingArr', lines)
  storage.set('returnStart', { ...start, WarehouseID: warehouseIDInUseOrMain(form.WarehouseID) })
  if (!('SupplierID' in party)) storage.set('guestInfo', party)
  else if (isStoredParty(party)) storage.set('supplierInfo', party)
  navigateTo(pageUrl('/pages/index/billing/billing', { ...query, relation: 1 }))
  return true
}
