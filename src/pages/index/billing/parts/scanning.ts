import { withItems } from '#src/app/document/amounts.ts'
import { scanned } from '#src/app/document/lines.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { termsOf, type Billing } from './billing.ts'
import type { GoodsKind } from './kinds.ts'
import { priceForCustomer } from './pricing.ts'

/** Puts the goods that bear a scanned bar code on the bill, or one more of them. */
export const scanCode = async (bill: Billing, { form, isReturn }: GoodsKind) => {
  const goods = await scanProduct()
  if (!goods) return
  bill[form] = withItems(bill[form], scanned(bill[form].items, goods), termsOf(bill, isReturn))
  void priceForCustomer(bill, form)
}
