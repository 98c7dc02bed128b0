import type { SettleAccount } from '#model/finance.ts'
import type { Unit } from '#model/goods.ts'
import type { Store, StoreUser } from '#model/store.ts'
import { txt } from '#src/utils/txt.ts'

const orderTypes: Partial<Record<string, string>> = txt({
  XSD: '销售单',
  TXSD: '销售退货单',
  TJHD: '采购退货单',
  JHD: '采购单',
  SKD: '收款单',
  FKD: '付款单',
  SRD: '收入单',
  ZCD: '支出单',
  XSDD: '销售订单',
})

/** The name of a kind of document, by its code, such as XSD. */
export const getOrderType = (documentCode?: string) => documentCode ? orderTypes[documentCode.toUpperCase()] ?? txt('未知单据类型') : undefined

const customerTypes = txt(['零售', '批发', '代理'])

export const getCustomerTypeName = (type?: number | string) => {
  if (type === undefined || type === '') return undefined
  return typeof type === 'number' ? customerTypes[type] ?? '' : ''
}

const labelColours = ['#FE5A59', '#5EB662', '#26B194', '#F39B77', '#F3B02D', '#00A1E9', '#8b8b8b', '#f262f2']

/** The colour of a sales label; the first label is 1. */
export const filterSaleLabelBGColor = (labelNumber?: number | string) =>
  (typeof labelNumber === 'number' ? labelColours[labelNumber - 1] : undefined) ?? '#00A1E9'

type ID = number | string | undefined

/** The value of `field` in the last record with this id, or an empty text if there is none. */
const findField = <T, K extends keyof T>(id: ID, list: T[] | undefined, idField: keyof T, field: K) =>
  list?.findLast(record => String(record[idField]) === String(id))?.[field] ?? ''

/** The name of a payment account. */
export const getAccountString = (id: ID, list?: Pick<SettleAccount, 'SettleAccountID' | 'SettleAccountName'>[]) =>
  id ? findField(id, list, 'SettleAccountID', 'SettleAccountName') : ''

export const getAccountBalance = (id: ID, list?: Pick<SettleAccount, 'SettleAccountID' | 'Balance'>[]) =>
  id ? findField(id, list, 'SettleAccountID', 'Balance') : ''

export const getUnitName = (id: ID, list?: Pick<Unit, 'UnitID' | 'UnitName'>[]) =>
  id ? findField(id, list, 'UnitID', 'UnitName') : ''

export const getStaffName = (id: ID, list?: Pick<StoreUser, 'UserID' | 'UserName'>[]) => findField(id, list, 'UserID', 'UserName')

export const getStoreName = (id: ID, list?: Pick<Store, 'StoreID' | 'ShopName'>[]) => findField(id, list, 'StoreID', 'ShopName')
