import { withMoreItems } from '#src/app/document/amounts.ts'
import { buyingPrice, pricedFor, scanned } from '#src/app/document/lines.ts'
import { tellRate } from '#src/app/document/takeCart.ts'
import { scanProduct } from '#src/app/document/scanning.ts'
import { txt } from '#src/utils/written.ts'
import type { Billing } from './forms.ts'
import { billTerms, buyerOf } from './terms.ts'
import type { GoodsKind } from './kind.ts'

/** Puts the goods that bear a scanned bar code on the bill, or one more of them, at the price of whoever buys or sells them. */
export const scanIntoBill = (bill: Billing, kind: GoodsKind, code: string) => {
  const isSold = kind.party === 'customer'
  return scanProduct(code, (goods, offers) => {
    const form = bill.forms[kind.form]
    const items = scanned(form.items, isSold ? goods : { ...goods, price: buyingPrice(goods) })
    bill.forms[kind.form] = tellRate(form, withMoreItems(form, isSold ? pricedFor(buyerOf(bill, kind), items, offers) : items, billTerms(bill, kind)))
  }, { customer: isSold ? bill.customer : undefined, ...kind.form === 'pageItem' ? txt({ found: '扫码成功', missing: '暂无此货品' }) : {} })
}
