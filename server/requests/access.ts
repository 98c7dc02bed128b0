import { dataSetID } from '#model/dataSet.ts'
import { Right, rolejudge } from '#model/rights.ts'
import type { Role } from '#model/user.ts'
import type { Db } from '#server/data/db.ts'
import { refuse } from '#server/requests/replies.ts'

/** Who calls, in which store, with which rights. */
export interface Caller {
  UserID: number
  /** 0 = the user has no store yet. */
  StoreID: number
  /** Nobody works in the store any more, until it is opened again. */
  isDisabled?: boolean
  /** The mark of the store's present data. */
  Book?: string
  Role: Role
  isMaster: boolean
  /** Permission numbers joined by ",". */
  roleStr: string
}

/** Who may call an address: each one says it. */
export type Access =
  /** Served without a sign-in. */
  | { open: true }
  /** Signed in, with or without a store; all others work in the caller's store. */
  | { storeless: true }
  /** Whoever has a role in the store. */
  | { everyone: true }
  /** Whoever holds the permission, or one of several; owners and store masters pass. */
  | { right: number | readonly number[] }
  /** Only the store's owner, or owner and masters. */
  | { only: 'owner' | 'master' }

export const everyone = { everyone: true } as const

/** Its owner has to turn to whoever runs the server. */
export const refuseDisabledStore = (ret = -1) => refuse('该门店已被禁用，请联系管理员', ret)

/** What a store has shared with others is closed with it. */
export const checkStoreIsOpen = (db: Db, StoreID: number) => {
  if (!db.get('select 1 from store where StoreID = ? and Status = 1', StoreID)) refuseDisabledStore()
}

export const forbid = () => refuse('没有相关权限', -403)

/** Whether the caller holds a permission; without a number, whether he is owner or master. */
export const may = ({ Role, isMaster, roleStr }: Caller, right?: number) => rolejudge(Role, isMaster, roleStr, right)

/** Whose records somebody sees, 0 = everybody's: who lacks the right to all of them sees his own, whatever the phone asks for. */
export const operatorFilter = (call: Caller, seeAll: number, asked = 0) => may(call, seeAll) ? asked : call.UserID

/** Goods move without a right to money; what their moving costs, and its way back, ask for it. */
export const checkMayEnterFee = (call: Caller, fee: number) => {
  if (fee && !may(call, Right.otherExpense)) forbid()
}

const refuseStoreSwitched = () => refuse('门店已切换，请重新选择门店')

/** What the phone shows, where it tells. */
interface ShownStore {
  /** When the answer to its change of store got lost, it still works in the one before. */
  store?: number
  /** The store's data may have been deleted since. */
  book?: string
}

export const checkAccess = (route: Access, call: Caller, { store, book }: ShownStore = {}) => {
  if ('open' in route || 'storeless' in route) return
  if (store && store !== call.StoreID || book && book !== dataSetID(call.Book)) refuseStoreSwitched()
  if (!call.StoreID) refuse('请先进入店铺', -403)
  if (call.isDisabled) refuseDisabledStore()
  // Whoever joined by an invitation sees nothing until the owner has given him a role.
  if (!may(call) && !call.roleStr) refuse('老板还没有给您分配权限', -403)
  if ('right' in route && ![route.right].flat().some(right => may(call, right))) forbid()
  if ('only' in route && !(route.only === 'owner' ? call.Role === 1 : may(call))) forbid()
}

/** What waited for its turn while the store's data were deleted belongs to the ones before. */
export const checkBookUnchanged = (db: Db, route: Access, { StoreID, Book = '' }: Caller) => {
  if ('open' in route || 'storeless' in route) return
  if (db.get('select 1 from store where StoreID = ? and Book <> ?', StoreID, Book)) refuseStoreSwitched()
}
