import type { Customer } from '#model/customer.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** The employee who creates a customer looks after them (`OperatorID`). */
export const newCustomer = (): Customer => ({
  CustomerID: 0, CustomerNumber: '', Name: '', Code: '', GroupID: 0, StoreID: 0,
  Linkman: '', Mobile: '', Tel: '', Address: '', LabelID: '', Description: '', Created: '',
  Receivables: 0, InitalReceivables: 0, CustomerType: 1, MemberLevel: 0, MemberNumber: '', CardBalance: 0, MemberPoints: 0,
  OperatorID: storage.get('loginInfo')?.UserID ?? 0, OpenQuorvel: 0, CustomerStoreID: 0, CustomerStoreNo: 0,
})

export const customerTypes = txt([{ value: 1, text: '批发' }, { value: 0, text: '零售' }, { value: 2, text: '代理' }] as const)
