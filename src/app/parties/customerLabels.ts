import { shallowRef } from 'vue'
import type { CustomerLabel } from '#model/customer.ts'
import { httpCustomer } from '#src/datas/customer.ts'

/** The most labels that a customer can have, or that a search can use. */
export const maxLabels = 3

/** Adds or removes a label. Undefined if there would be too many. */
export const toggleLabel = (chosen: readonly CustomerLabel[], label: CustomerLabel): CustomerLabel[] | undefined => {
  const others = chosen.filter(({ ID }) => ID !== label.ID)
  if (others.length < chosen.length) return others
  return chosen.length < maxLabels ? [...chosen, label] : undefined
}

export const useStoreCustomerLabels = () => {
  const labels = shallowRef<CustomerLabel[]>([])
  const readLabels = async () => {
    const reply = await httpCustomer.getCustomerTagList()
    if (reply.ret === 200 && reply.Data) labels.value = reply.Data
    return reply
  }
  /** The labels in a text such as "3,7", in the same order. Labels that the store doesn't have are left out. */
  const labelsIn = (LabelID: string) => LabelID.split(',').flatMap(id => labels.value.find(({ ID }) => String(ID) === id) ?? [])
  return { labels, readLabels, labelsIn }
}
