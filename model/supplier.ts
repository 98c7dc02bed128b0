import type { Flag, WholeListQuery } from './reply.ts'

/** The fixed supplier of the counter. It is never stored and may not carry debts. */
export const WalkInSupplierID = 1

export interface Supplier {
  SupplierID: number
  GroupID: number
  StoreID: number
  SupplierName: string
  /** The pinyin initials of the name, as the server reads them. */
  Initials?: string
  /** A short code: the initials, unless another one was typed. */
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
  /** 1 = only those that are owed something. */
  Payables: Flag
  /** 1 ascending, 0 descending: the other way round than for customers. */
  UpDown: Flag
  OrderBy: number
  OrderField: string
  Orderby?: string
}
