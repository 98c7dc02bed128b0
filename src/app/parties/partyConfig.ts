import { mergeLabelIDs, type Customer } from '#model/customer.ts'
import type { Edited, Reply, IDOrRefusal } from '#model/reply.ts'
import type { Supplier } from '#model/supplier.ts'
import type { TextKind } from '#model/textLimits.ts'
import { fillTxt } from '#src/app/language.ts'
import { hasSpecialCharacter, specialRefusal } from '#src/app/parties/partyRules.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { refusalReason } from '#src/datas/http.ts'
import { httpSupplier } from '#src/datas/supplier.ts'
import { pageUrl } from '#src/runtime/address.ts'
import type { Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { txt } from '#src/utils/txt.ts'

/** The fields that customers and suppliers have in common. */
export type PartyRecord = Pick<Customer & Supplier, 'Code' | 'Linkman' | 'Mobile' | 'Tel' | 'Address' | 'Description'>

/** Customers and suppliers share their pages. This is how they differ. */
export interface PartyConfig<T extends PartyRecord> {
  read: (ID: number) => Promise<Reply<T>>
  create: (party: T) => Promise<Reply<IDOrRefusal>>
  write: (party: Edited<T>) => Promise<Reply>
  remove: (ID: number) => Promise<Reply>
  /** The page that shows the record. */
  page: (ID: number) => Url
  /** Passes a new record to the page that has asked for a customer or supplier. */
  handOver: (party: T, ID: number) => void
  /** Tells lists that a record was added. */
  announce?: () => void

  name: (party: T) => string
  withName: (name: string) => Partial<T>
  /** The current debt, and the part of it that was entered as opening balance. */
  debt: (party: T) => Debt
  withDebt: (debt: Debt) => Partial<T>
  /** Merges fields that two users may have changed at the same time, such as labels. */
  mergeFields?: (latest: T, typed: LocalEdit<T>) => Partial<T>

  /** Returns a reason to refuse a new record. Its name is checked separately. */
  check?: (party: T) => string | undefined
  /** The notice if the server refuses a new record. */
  refusal: string | ((reply: Reply) => string)
  /** The maximum length of each text, by its kind. */
  length: { Linkman?: TextKind, Tel: TextKind, Address?: TextKind }
  texts: Record<
    'name' | 'Code' | 'Address' | 'debt' | 'opening'
    | 'newUnnamed' | 'unnamed' | 'mayWrite' | 'written' | 'mayRemove', string> & { missing?: string, addressHint?: string }
}

interface Debt {
  now: number
  opening: number
}

export const customerConfig: PartyConfig<Customer> = {
  read: httpCustomer.getCustomerById,
  create: httpCustomer.postCustomer,
  write: httpCustomer.putCustomer,
  remove: httpCustomer.delCustomer,
  page: CustomerID => pageUrl('/pages/index/guest/crud/detail', { CustomerID }),
  handOver: (customer, CustomerID) => storage.set('guestInfo', { ...customer, CustomerID }),
  announce: () => {
    storage.remove('editCustomerDetail')
    storage.set('isAddCustomerSuccess', 1)
  },
  name: ({ Name }) => Name,
  withName: Name => ({ Name }),
  debt: ({ Receivables, InitalReceivables }) => ({ now: Receivables, opening: InitalReceivables }),
  withDebt: ({ now, opening }) => ({ Receivables: now, InitalReceivables: opening }),
  mergeFields: (latest, { loaded, typed }) => ({ LabelID: mergeLabelIDs(latest.LabelID, loaded.LabelID, typed.LabelID) }),
  refusal: reply => reply.ret === 202 ? txt('客户编号已经存在！') : fillTxt('添加失败:{}', refusalReason(reply)),
  length: { Tel: 'landline' },
  texts: txt({
    name: '客户名称', Code: '客户简码', Address: '送货地址', debt: '应收款', opening: '初始应收款',
    missing: '无当前客户信息', newUnnamed: '请输入客户名称', unnamed: '客户不能为空',
    mayWrite: '是否保存该客户信息', written: '编辑客户成功', mayRemove: '是否删除该客户信息',
  }),
}

export const supplierConfig: PartyConfig<Supplier> = {
  read: httpSupplier.getSupplierById,
  create: httpSupplier.postSupplier,
  write: httpSupplier.putSupplier,
  remove: httpSupplier.delSupplier,
  page: SupplierID => pageUrl('/pages/index/supplier/crud/detail', { SupplierID }),
  handOver: (supplier, SupplierID) => storage.set('supplierInfo', { ...supplier, SupplierID }),
  name: ({ SupplierName }) => SupplierName,
  withName: SupplierName => ({ SupplierName }),
  debt: ({ Payables, InitalPayables }) => ({ now: Payables, opening: InitalPayables }),
  withDebt: ({ now, opening }) => ({ Payables: now, InitalPayables: opening }),
  check: ({ Linkman }) => hasSpecialCharacter(Linkman) ? specialRefusal : undefined,
  refusal: txt('siml_供应商添加失败'),
  length: { Linkman: 'contactName', Tel: 'anyPhone', Address: 'partyAddress' },
  texts: txt({
    name: '供应商名称', Code: '名称简码', Address: '经营地址', addressHint: '请输入经营地址', debt: '应付款', opening: '初始应付款',
    newUnnamed: '请输入供应商名称', unnamed: '供应商不能为空',
    mayWrite: '是否保存该供应商信息', written: '编辑供应商成功', mayRemove: '是否删除该供应商信息',
  }),
}

/** Changes the debt to the entered amount. The opening balance changes by the same difference. */
export const debtAndOpeningFields = <T extends PartyRecord>({ debt, withDebt }: PartyConfig<T>, loaded: T, typedDebt: number) => {
  const { now, opening } = debt(loaded)
  return withDebt({ now: typedDebt, opening: sum([opening, typedDebt, -now]) })
}

/**
 * Puts the user's changes into the latest version of the record. The debt changes by the difference that the user entered,
 * since it may have changed in the meantime.
 */
export const mergeParty = <T extends PartyRecord>(form: PartyConfig<T>, latest: T, typed: LocalEdit<T>): T => {
  const change = sum([form.debt(typed.typed).now, -form.debt(typed.loaded).now])
  return {
    ...applyEdit(latest, typed), ...form.mergeFields?.(latest, typed),
    ...debtAndOpeningFields(form, latest, sum([form.debt(latest).now, change])),
  }
}
