import type { Flag, WholeListQuery } from './reply.ts'

/** The walk-in supplier. It isn't in any table and can't have debts. */
export const WalkInSupplierID = 1

export interface Supplier {
  SupplierID: number
  GroupID: number
  StoreID: number
  SupplierName: string
  /** Pinyin initials of the name, set by the server. */
  Initials?: string
  /** The pinyin initials of the name, unless a user entered another code. */
  Code: string
  Linkman: string
  Tel: string
  Mobile: string
  Address: string
  Description: string
  Created: string
  /** What the store owes the supplier. */
  Payables: number
  InitalPayables: number
}

export interface SupplierPageQuery extends WholeListQuery {
  SupplierName: string
  /** 1 = only suppliers to whom the store owes money. */
  Payables: Flag
  /** 1 = ascending, 0 = descending. In lists of customers it is the opposite. */
  UpDown: Flag
  OrderBy: number
  OrderField: string
  Orderby?: string
}
