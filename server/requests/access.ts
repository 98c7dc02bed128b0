import { dataSetID } from '#model/dataSet.ts'
import { Right, rolejudge } from '#model/rights.ts'
import { storeSwitchedText } from '#model/storeSwitched.ts'
import type { Role } from '#model/user.ts'
import type { Db } from '#server/data/db.ts'
import { refuse } from '#server/requests/replies.ts'

export interface Caller {
  UserID: number
  /** 0 = the user has no store yet. */
  StoreID: number
  /** While a store is disabled, nobody can work in it. */
  isDisabled?: boolean
  /** The id of the store's present data set. */
  Book?: string
  Role: Role
  isMaster: boolean
  /** IDs of the caller's rights, joined by ",". */
  roleStr: string
}

/** The callers that an endpoint accepts. */
export type Access =
  /** Everybody, also without a sign-in. */
  | { open: true }
  /** Everybody who has signed in, with or without a store. All following kinds need a store. */
  | { storeless: true }
  /** Every employee with a role in the store. */
  | { everyone: true }
  /** Callers with this right, or with one of several. The owner and managers always pass. */
  | { right: number | readonly number[] }
  /** `owner`: only the store's owner. `master`: the owner and managers. */
  | { only: 'owner' | 'master' }

export const everyone = { everyone: true } as const

export const refuseDisabledStore = (ret = -1) => refuse('该门店已被禁用，请联系管理员', ret)

/** For links and offers that a store has shared with others: they stop working while the store is disabled. */
export const checkStoreIsEnabled = (db: Db, StoreID: number) => {
  if (!db.get('select 1 from store where StoreID = ? and Status = 1', StoreID)) refuseDisabledStore()
}

export const forbid = () => refuse('没有相关权限', -403)

/** Without `right`: whether the caller is the owner or a manager. */
export const may = ({ Role, isMaster, roleStr }: Caller, right?: number) => rolejudge(Role, isMaster, roleStr, right)

/**
 * The `OperatorID` to filter by; 0 = no filter. A caller without `seeAllRight` gets only their own records, whatever
 * `requestedID` says.
 */
export const operatorIDFilter = (call: Caller, seeAllRight: number, requestedID = 0) => may(call, seeAllRight) ? requestedID : call.UserID

/** Transfers and assemblies need no right to money. Entering a fee for one does, and so does deleting one with a fee. */
export const checkMayEnterFee = (call: Caller, fee: number) => {
  if (fee && !may(call, Right.otherExpense)) forbid()
}

const refuseStoreSwitched = () => refuse(storeSwitchedText)

/** The store that the phone's page shows, from the request's headers. Not all requests have them. */
interface ShownStore {
  /** `StoreID`. If the reply to a change of store got lost, this is still the previous store, and the request is refused. */
  store?: number
  /** The data set that the phone has read. The store's data may have been erased since. */
  book?: string
}

export const checkAccess = (route: Access, call: Caller, { store, book }: ShownStore = {}) => {
  if ('open' in route || 'storeless' in route) return
  if (store && store !== call.StoreID || book && book !== dataSetID(call.Book)) refuseStoreSwitched()
  if (!call.StoreID) refuse('请先进入店铺', -403)
  if (call.isDisabled) refuseDisabledStore()
  // People who joined by an invitation see nothing until the owner has given them a role.
  if (!may(call) && !call.roleStr) refuse('老板还没有给您分配权限', -403)
  if ('right' in route && ![route.right].flat().some(right => may(call, right))) forbid()
  if ('only' in route && !(route.only === 'owner' ? call.Role === 1 : may(call))) forbid()
}

/** Refuses a request that waited while the store's data were erased: it belongs to the old data. */
export const checkDataSetUnchanged = (db: Db, route: Access, { StoreID, Book = '' }: Caller) => {
  if ('open' in route || 'storeless' in route) return
  if (db.get('select 1 from store where StoreID = ? and Book <> ?', StoreID, Book)) refuseStoreSwitched()
}
