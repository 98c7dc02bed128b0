import { withMoreItems } from '#src/app/document/amounts.ts'
import { buyingPrice, scanned } from '#src/app/document/lines.ts'
import { tellRate } from '#src/app/document/savedGoods.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { txt } from '#src/utils/written.ts'
import type { Billing } from './forms.ts'
import { billTerms } from './terms.ts'
import type { GoodsEntry } from './kind.ts'
import { priceForCustomer } from './pricing.ts'

/** Puts the goods that bear a scanned bar code on the bill, or one more of them. */
export const scanIntoBill = async (bill: Billing, entry: GoodsEntry) => {
  const goods = await scanProduct(entry.form === 'pageItem' ? txt({ found: '扫码成功', missing: '暂无此货品' }) : undefined)
  if (!goods) return
  const price = entry.party === 'supplier' ? buyingPrice(goods) : goods.price
  const form = bill.forms[entry.form]
  bill.forms[entry.form] = tellRate(form, withMoreItems(form, scanned(form.items, { ...goods, price }), billTerms(bill, entry)))
  if (entry.party === 'customer') void priceForCustomer(bill, entry)
}
