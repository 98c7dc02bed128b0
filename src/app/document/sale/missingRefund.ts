import { missingRefund } from '#src/app/document/amounts.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import type { Terms } from '#src/app/document/terms.ts'
import { fillTxt } from '#src/app/language.ts'
import { isStoredCustomer, shownName } from '#src/app/parties/party.ts'
import { changeTwoDecimal } from '#src/utils/numbers.ts'

/** A question before a walk-in customer gets less money back than is due: they have no debt that the rest could lower. */
export const tooLowRefundQuestion = (form: GoodsForm, terms: Terms) => {
  const { customer } = terms
  const missing = customer && !isStoredCustomer(customer) ? missingRefund(form, terms) : 0
  return customer && missing ? fillTxt('{}没有欠款可抵，少退 ￥{}，是否保存？', shownName(customer), changeTwoDecimal(missing)) : undefined
}
