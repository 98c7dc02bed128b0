import type { CustomerOffer } from '#model/customer.ts'
import type { Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { errorText } from '#src/datas/http.ts'
import { showModal, showToast, whileLoading } from '#src/runtime/dialogs.ts'

/** Walk-in customers have no quotes, so nothing is read for them. */
export const fetchCustomerQuotes = async (customer: ChosenCustomer | undefined): Promise<Reply<CustomerOffer[]>> =>
  customer && isStoredCustomer(customer) ? httpCustomer.getOffersCustomer(customer.CustomerID) : { ret: 200 }

/**
 * Reads the customer's quotes. Nothing can be saved meanwhile, since they change the prices. Without a reply, the user can
 * try again or continue with the usual prices.
 */
export const readCustomerQuotes = async (customer: ChosenCustomer): Promise<CustomerOffer[]> => {
  if (!isStoredCustomer(customer)) return []
  const reply = await whileLoading(translateTxt('加载中'), () => fetchCustomerQuotes(customer))
  if (reply.ret === 200) return reply.Data ?? []
  if (reply.ret) showToast(translateTxt(errorText(reply)))
  else if (await showModal({ content: translateTxt('没有读到客户报价，货品按原价计算'), confirmText: translateTxt('重试') })) return readCustomerQuotes(customer)
  return []
}
