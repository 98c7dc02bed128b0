import type { SettleAccount } from '#model/finance.ts'
import type { Unit } from '#model/goods.ts'
import type { Warehouse } from '#model/stock.ts'
import type { Store, StoreUser } from '#model/store.ts'
import { changeTwoDecimal, leadingNumber } from '#src/utils/numbers.ts'
import { asWritten, txt } from '#src/utils/written.ts'

const inTenThousands = (value: number) => changeTwoDecimal(value / 10_000) + asWritten('万')

/** Money with two decimals, beyond 1,000,000 in units of 10,000. */
export const formatNumToUnit = (value: unknown) => {
  const number = leadingNumber(value)
  return Math.abs(number) > 1_000_000 ? inTenThousands(number) : changeTwoDecimal(number)
}

/** A count: whole, beyond 10,000 in units of 10,000. */
export const formInt = (value: unknown) => {
  const whole = Math.trunc(leadingNumber(value))
  if (Number.isNaN(whole)) return ''
  return whole > 10_000 || whole < -10_000_000 ? inTenThousands(whole) : String(whole)
}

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

/** The name of a document kind. */
export const getOrderType = (code?: string) => code ? orderTypes[code.toUpperCase()] ?? txt('未知单据类型') : undefined

const customerTypes = txt(['零售', '批发', '代理'])

export const getCustomerTypeName = (type?: number | string) => {
  if (type === undefined || type === '') return undefined
  return typeof type === 'number' ? customerTypes[type] ?? '' : ''
}

const labelColours = ['#FE5A59', '#5EB662', '#26B194', '#F39B77', '#F3B02D', '#00A1E9', '#8b8b8b', '#f262f2']

/** The colour of a sales label, by its number from 1. */
export const filterSaleLabelBGColor = (label?: number | string) =>
  (typeof label === 'number' ? labelColours[label - 1] : undefined) ?? '#00A1E9'

type ID = number | string | undefined

/** A field of the last record with that id; an empty text when there is none. */
const lookUp = <T, K extends keyof T>(id: ID, list: T[] | undefined, idField: keyof T, field: K) =>
  list?.findLast(record => String(record[idField]) === String(id))?.[field] ?? ''

export const getAccountString = (id: ID, list?: Pick<SettleAccount, 'SettleAccountID' | 'SettleAccountName'>[]) =>
  id ? lookUp(id, list, 'SettleAccountID', 'SettleAccountName') : ''

export const getAccountBalance = (id: ID, list?: Pick<SettleAccount, 'SettleAccountID' | 'Balance'>[]) =>
  id ? lookUp(id, list, 'SettleAccountID', 'Balance') : ''

export const getUnitName = (id: ID, list?: Pick<Unit, 'UnitID' | 'UnitName'>[]) =>
  id ? lookUp(id, list, 'UnitID', 'UnitName') : ''

export const getWarehouseName = (id: ID, list?: Pick<Warehouse, 'WarehouseID' | 'WarehouseName'>[]) =>
  id ? lookUp(id, list, 'WarehouseID', 'WarehouseName') : ''

export const getStaffName = (id: ID, list?: Pick<StoreUser, 'UserID' | 'UserName'>[]) => lookUp(id, list, 'UserID', 'UserName')

export const getStoreName = (id: ID, list?: Pick<Store, 'StoreID' | 'ShopName'>[]) => lookUp(id, list, 'StoreID', 'ShopName')

export const substring = (text: string | undefined, from: number, to?: number) => text?.substring(from, to) ?? ''

/** Cuts a long text after so many characters and marks the cut. */
export const textOverflow = (text: string | undefined, length: number) =>
  text && text.length > length ? `${text.slice(0, length)}...` : text

/** Takes off one comma at the end of a joined list. */
export const removeComma = (text?: string) => text?.replace(/[,，]$/, '') ?? ''

/** "2024/5/3 9:05:07" and "2024-05-03T09:05:07" become "2024-05-03 09:05". */
export const formatDatetime = (time?: string) => (time ?? '')
  .replace(/T/gi, ' ')
  .replaceAll('/', '-')
  .replace(/([-: ])(\d)(?=[-: ])/g, (_, before, digit) => `${before}0${digit}`)
  .slice(0, 16)

/** Writes every compact day in a text as "2024/05/03". */
export const formatDate = (value?: number | string) => String(value || '').replace(/(\d{4})(\d\d)(\d\d)/g, '$1/$2/$3')
