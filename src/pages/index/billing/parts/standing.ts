import { withinBalances } from '#src/app/document/amounts.ts'
import { meetDebts } from '#src/app/document/settle/unpaid.ts'
import { readParty } from './bills.ts'
import { readMemberSetting } from './handbacks.ts'
import type { Billing } from './kinds/forms.ts'
import { readGoodsStanding } from './kinds/goodsStanding.ts'
import { hasGoods, settles, type Kind } from './kinds/kind.ts'
import { billTerms } from './kinds/terms.ts'

const readMember = (bill: Billing, kind: Kind) => Promise.all([readParty(bill, kind), readMemberSetting(bill)])

/** Reads what others may have changed since: balances, what points are worth, the stock, what can come back. Goods and prices stay as they were entered. */
export const readStanding = async (bill: Billing, kind: Kind) => {
  await readMember(bill, kind)
  if (hasGoods(kind)) await readGoodsStanding(bill, kind)
}

/** After a refusal: the customer's card and points, or the debts that are settled, as they are now. */
export const meetParty = async (bill: Billing, kind: Kind) => {
  await readMember(bill, kind)
  const form = bill.forms[kind.form]
  if (form.isUnanswered) return
  if (settles(kind)) await meetDebts(bill.forms[kind.form], bill.forms[kind.form].party)
  else if (kind.form === 'saleShipment') Object.assign(form, withinBalances(bill.forms[kind.form], billTerms(bill, kind)))
}
