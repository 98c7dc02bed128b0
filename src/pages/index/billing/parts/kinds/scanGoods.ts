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
  const { party } = bill.forms[kind.form]
  return scanProduct(code, (goods, offers) => {
    const form = bill.forms[kind.form]
    const buyer = buyerOf(bill, kind)
    const items = scanned(form.items, buyer ? goods : { ...goods, price: buyingPrice(goods) })
    Object.assign(form, tellRate(form, withMoreItems(form, buyer ? pricedFor(buyer, items, offers) : items, billTerms(bill, kind))))
  }, { customer: 'SupplierID' in party ? undefined : party, ...kind.form === 'pageItem' ? txt({ found: '扫码成功', missing: '暂无此货品' }) : {} })
}
