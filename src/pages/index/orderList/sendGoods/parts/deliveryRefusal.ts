import { paidAmount } from '#src/app/document/amounts.ts'
import { amountLimitRefusal, type Refusal } from '#src/app/document/refusals.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { txt } from '#src/utils/txt.ts'
import type { DeliveryForm } from './deliveryForm.ts'

/** Why a delivery can't be saved. The stock is checked elsewhere. */
export const deliveryRefusal = ({ form, customer }: DeliveryForm): Refusal | undefined => {
  const { amountReceivable, realIncome, items } = form
  if (!items.length) return { text: txt('货品信息不能为空') }
  const size = amountLimitRefusal(form)
  if (size) return size
  if (paidAmount(form) > amountReceivable) return { text: txt('本单实收不能大于折后应收'), field: 'paid' }
  return !isStoredCustomer(customer) && realIncome < amountReceivable ? { text: txt('零售客户/批发客户不能欠款'), field: 'paid' } : undefined
}

export const underpaymentQuestion = ({ form }: DeliveryForm) => paidAmount(form) < form.amountReceivable ? txt('siml_实收小于应收') : undefined
