import { shallowRef } from 'vue'
import type { CustomerLabel } from '#model/customer.ts'
import { httpCustomer } from '#src/datas/customer.ts'

/** How many tags a customer has, or is looked for by, at most. */
export const maxLabels = 3

/** The chosen tags with another one, or without it when it was among them; nothing when that would be too many. */
export const toggleLabel = (chosen: CustomerLabel[], label: CustomerLabel) => {
  const others = chosen.filter(({ ID }) => ID !== label.ID)
  if (others.length < chosen.length) return others
  return chosen.length < maxLabels ? [...chosen, label] : undefined
}

/** The tags that the store has for its customers. */
export const useCustomerLabels = () => {
  const labels = shallowRef<CustomerLabel[]>([])
  const readLabels = async () => {
    const reply = await httpCustomer.getCustomerTagList()
    if (reply.ret === 200 && reply.Data) labels.value = reply.Data
    return reply
  }
  /** The tags of a list such as "3,7", in its order. One that the store doesn't have is passed over. */
  const labelsIn = (LabelID: string) => LabelID.split(',').flatMap(id => labels.value.find(({ ID }) => String(ID) === id) ?? [])
  return { labels, readLabels, labelsIn }
}
