import { withMoreItems } from '#src/app/document/amounts.ts'
import { buyingPrice, scanned } from '#src/app/document/lines.ts'
import { tellRate } from '#src/app/document/takeCart.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { txt } from '#src/utils/written.ts'
import type { Billing } from './forms.ts'
import { billTerms } from './terms.ts'
import type { GoodsKind } from './kind.ts'
import { priceForCustomer } from './pricing.ts'

/** Puts the goods that bear a scanned bar code on the bill, or one more of them. */
export const scanIntoBill = async (bill: Billing, kind: GoodsKind) => {
  const goods = await scanProduct(kind.form === 'pageItem' ? txt({ found: '扫码成功', missing: '暂无此货品' }) : undefined)
  if (!goods) return
  const price = kind.party === 'supplier' ? buyingPrice(goods) : goods.price
  const form = bill.forms[kind.form]
  bill.forms[kind.form] = tellRate(form, withMoreItems(form, scanned(form.items, { ...goods, price }), billTerms(bill, kind)))
  if (kind.party === 'customer') void priceForCustomer(bill, kind)
}
