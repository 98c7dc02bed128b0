import { settled, withinBalances, withLines } from '#src/app/document/amounts.ts'
import { meetDebts } from '#src/app/document/settle/unpaid.ts'
import { mayBeSaved } from '#src/runtime/sent.ts'
import { readParty } from './bills.ts'
import { readMemberSetting } from './handbacks.ts'
import type { Billing } from './kinds/forms.ts'
import { readGoodsStanding } from './kinds/goodsStanding.ts'
import { hasGoods, settles, type Kind } from './kinds/kind.ts'
import { billTerms } from './kinds/terms.ts'

const readMember = (bill: Billing, kind: Kind) => Promise.all([readParty(bill, kind), readMemberSetting(bill)])

/**
 * Reads what others may have changed since: card and points, what these are worth, the stock, what can come back.
 * Goods and prices stay as they were entered; debts are read where they are told of.
 */
export const readStanding = async (bill: Billing, kind: Kind) => {
  if (hasGoods(kind)) await Promise.all([readMember(bill, kind), readGoodsStanding(bill, kind)])
}

/**
 * After a refusal the form goes on with what card and points hold, with the debts that it settles,
 * or with what its goods had brought, as that is now. Answers whether it was said.
 */
export const meetStanding = async (bill: Billing, kind: Kind) => {
  const form = bill.forms[kind.form]
  if (mayBeSaved(form)) return false
  if (settles(kind)) return meetDebts(bill.forms[kind.form], bill.forms[kind.form].party)
  if (!hasGoods(kind)) return false
  const [goods, terms] = [bill.forms[kind.form], billTerms(bill, kind)]
  if (kind.form === 'saleShipment') Object.assign(form, withinBalances(goods, terms))
  if (kind.isReturn) Object.assign(form, goods.returnable ? withLines(goods, goods.items, terms) : settled(goods, terms))
  return false
}

/** The same after a refusal by the server, which goes by what the phone hasn't read yet. */
export const meetParty = async (bill: Billing, kind: Kind) => {
  await readMember(bill, kind)
  if (hasGoods(kind) && kind.isReturn) await readGoodsStanding(bill, kind)
  await meetStanding(bill, kind)
}
