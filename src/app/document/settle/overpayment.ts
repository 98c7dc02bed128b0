import { paidBySavedForm, type SettleForm } from '#src/app/document/forms.ts'
import { translateTxt } from '#src/app/language.ts'
import { isStoredParty, partyID, type Party } from '#src/app/parties/party.ts'
import { showModal, whileSaving } from '#src/runtime/dialogs.ts'
import { sum } from '#src/utils/compute.ts'
import { refreshLinkedDebts } from './unpaidDocuments.ts'

const debtOf = (party: Party) => 'SupplierID' in party ? party.Payables : party.Receivables

/**
 * Asks before more is received or paid than the party owes. Resolves to whether to continue saving. If linked documents have
 * changed meanwhile, the user reads that first, and has to save again. If the form got no reply and may be saved, the debt
 * from before counts.
 */
export const confirmOverpayment = async (form: SettleForm, party: Party) => {
  const debt = isStoredParty(party) ? debtOf(party) : undefined
  if (debt === undefined || form.totalAmount <= sum([debt, paidBySavedForm(form, partyID(party))])) return true
  if (await refreshLinkedDebts(form, party, whileSaving)) return false
  return showModal({ content: translateTxt('SupplierID' in party ? '付款金额大于应付欠款，是否确认保存？' : '收款金额大于客户欠款，是否确认保存？') })
}
