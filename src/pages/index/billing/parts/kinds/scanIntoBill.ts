import { withLines } from '#src/app/document/amounts.ts'
import { addPieceToReturn } from '#src/app/document/lines.ts'
import { handleScannedCode } from '#src/app/document/scanning.ts'
import { withScannedProduct } from '#src/app/document/takeCart.ts'
import { translateTxt } from '#src/app/language.ts'
import { txt } from '#src/utils/txt.ts'
import type { BillingState } from './billingForms.ts'
import type { GoodsKind } from './kind.ts'
import { billTerms, customerForPrices } from './terms.ts'

/**
 * Scans a product into a return of a sale or purchase. The form begins with all products of that document. The first scan
 * empties it: from then on it has only what was scanned.
 */
const scanReturnedGoods = (bill: BillingState, kind: GoodsKind, code: string) => handleScannedCode(code, goods => {
  const form = bill.forms[kind.form]
  const { held = form.items } = form
  const items = addPieceToReturn(form.held ? form.items : [], held, goods)
  if (!items) return `${goods.ProductName}\n${translateTxt('siml_货品超过销售单中数量')}`
  Object.assign(form, withLines({ ...form, held }, items, billTerms(bill, kind)))
}, { isReturn: true })

/** Adds one piece of the scanned product to the form, at the customer's price or, for a supplier, at the purchase price. */
export const scanIntoBill = (bill: BillingState, kind: GoodsKind, code: string) => {
  const { party, returnable } = bill.forms[kind.form]
  if (returnable) return scanReturnedGoods(bill, kind, code)
  return handleScannedCode(code, (goods, offers) => {
    const form = bill.forms[kind.form]
    Object.assign(form, withScannedProduct(form, goods, billTerms(bill, kind), customerForPrices(bill, kind), offers))
  }, { customer: 'SupplierID' in party ? undefined : party, ...kind.form === 'pageItem' ? txt({ foundText: '扫码成功', notFoundText: '暂无此货品' }) : {} })
}
