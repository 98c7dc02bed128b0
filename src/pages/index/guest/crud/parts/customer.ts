import type { Customer } from '#model/customer.ts'
import { hasSpecial, specialRefusal, storedName } from '#src/app/partyRules.ts'
import { withChanges, type Typed } from '#src/app/record.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { txt } from '#src/utils/written.ts'

/** A new customer belongs to whoever enters him. */
export const newCustomer = (): Customer => ({
  CustomerID: 0, CustomerNumber: '', Name: '', Code: '', GroupID: 0, StoreID: 0, Linkman: '', Mobile: '', Tel: '', Address: '', LabelID: '', Description: '', Created: '',
  Receivables: 0, InitalReceivables: 0, CustomerType: 1, MemberLevel: 0, MemberNumber: '', CardBalance: 0, MemberPoints: 0,
  OperatorID: storage.get('loginInfo')?.UserID ?? 0, OpenQuorvel: 0, CustomerStoreID: 0, CustomerStoreNo: 0,
})

type Debt = Pick<Customer, 'Receivables' | 'InitalReceivables'>

/** A debt that is typed moves the one from the beginning by as much. */
export const withDebt = (loaded: Debt, Receivables: number): Debt =>
  ({ Receivables, InitalReceivables: sum([loaded.InitalReceivables, Receivables, -loaded.Receivables]) })

/** The customer as he stands today, with what the person typed into an older copy. */
export const mergedCustomer = (today: Customer, typed: Typed<Customer>): Customer => {
  const merged = withChanges(today, typed)
  return { ...merged, ...withDebt(today, merged.Receivables) }
}

export const withStoredName = (customer: Customer): Customer => ({ ...customer, Name: storedName(customer.Name) })

/** Why a customer can't be saved under his name; `missing` is said when he has none. */
export const nameRefusal = ({ Name }: Customer, missing: string) => {
  if (!Name) return missing
  return hasSpecial(Name) ? specialRefusal : undefined
}

export const priceClasses = txt([{ value: 0, text: '零售' }, { value: 1, text: '批发' }, { value: 2, text: '代理' }] as const)
