import { withItems } from '#src/app/document/amounts.ts'
import { scanned } from '#src/app/document/lines.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { txt } from '#src/utils/written.ts'
import type { Billing } from './forms.ts'
import { billTerms } from './terms.ts'
import type { GoodsEntry } from './kind.ts'
import { priceForCustomer } from './pricing.ts'

/** Puts the goods that bear a scanned bar code on the bill, or one more of them. */
export const scanIntoBill = async (bill: Billing, entry: GoodsEntry) => {
  const isReserved = entry.form === 'pageItem'
  const scannedGoods = await scanProduct(isReserved ? txt({ found: '扫码成功', missing: '暂无此货品' }) : undefined)
  if (!scannedGoods) return
  // Suppliers are paid what the goods cost, and reservations may start from there; staff who aren't shown it start from what is asked for them.
  const { PurchaseCost, price } = scannedGoods
  const goods = entry.scansAtCost || entry.party === 'supplier' ? { ...scannedGoods, price: PurchaseCost || (isReserved ? price : 0) } : scannedGoods
  const form = bill.forms[entry.form]
  bill.forms[entry.form] = withItems(form, scanned(form.items, goods), billTerms(bill, entry))
  if (isReserved) bill.forms[entry.form].EarnestMoney = 0
  if (entry.party === 'customer' && !entry.scansAtCost) void priceForCustomer(bill, entry)
}
