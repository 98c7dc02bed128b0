import { withItems } from '#src/app/document/amounts.ts'
import { scanned } from '#src/app/document/lines.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { termsOf, type Billing } from './billing.ts'
import type { GoodsEntry } from './kind.ts'
import { priceForCustomer } from './pricing.ts'

/** Puts the goods that bear a scanned bar code on the bill, or one more of them. */
export const scanCode = async (bill: Billing, entry: GoodsEntry) => {
  const scannedGoods = await scanProduct()
  if (!scannedGoods) return
  // Suppliers are paid what the goods cost.
  const goods = entry.party === 'supplier' ? { ...scannedGoods, price: scannedGoods.PurchaseCost ?? 0 } : scannedGoods
  const form = bill.forms[entry.form]
  bill.forms[entry.form] = withItems(form, scanned(form.items, goods), termsOf(bill, entry))
  if (entry.party === 'customer') void priceForCustomer(bill, entry)
}
