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
  const items = scanned(bill[form].items, { ...goods, count: 1, price: goods.RetailPrice })
  bill[form] = withItems(bill[form], items, termsOf(bill, isReturn))
  void priceForCustomer(bill, form)
}
