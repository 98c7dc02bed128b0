import { translateTxt } from '#src/app/language.ts'
import { isStoredParty, type Party } from '#src/app/parties/walkIns.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { httpSupplier } from '#src/datas/supplier.ts'
import { sum } from '#src/utils/compute.ts'

/** What is owed now. Somebody else may have collected it since the page was opened. */
const debtOf = async (party: Party) => 'SupplierID' in party
  ? (await httpSupplier.getSupplierById(party.SupplierID)).Data?.Payables
  : (await httpCustomer.getCustomerById(party.CustomerID)).Data?.Receivables

/** What to ask before more is received or paid than is owed; `before` is what this very document had paid of it. */
export const askOfOverpaid = async (party: Party, amount: number, before = 0) => {
  const debt = isStoredParty(party) ? await debtOf(party) : undefined
  if (debt === undefined || amount <= sum([debt, before])) return undefined
  return translateTxt('SupplierID' in party ? '付款金额大于应付欠款，是否确认保存？' : '收款金额大于客户欠款，是否确认保存？')
}
