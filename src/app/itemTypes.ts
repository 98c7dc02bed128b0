import type { ExpenditureType, IncomeType } from '#model/finance.ts'
import type { Reply } from '#model/reply.ts'
import { httpOtherExpense, httpOtherIncome } from '#src/datas/finance.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/written.ts'

/** What other incomes and other expenses are booked under. */
export type ItemType = IncomeType | ExpenditureType

/** 1 = income, 2 = expense. */
export type ItemSide = 1 | 2

export const itemID = (item: ItemType) => 'IncomeTypeID' in item ? item.IncomeTypeID : item.ExpenditureTypeID
export const itemName = (item: ItemType) => 'IncomeTypeID' in item ? item.IncomeTypeName : item.ExpenditureTypeName

/** An item as it is edited; a new one has the id 0. */
export interface ItemDraft {
  id: number
  name: string
  Icon: string
}

interface ItemList {
  choose: string
  add: string
  /** Where the phone keeps which one was used last. */
  last: 'lastIncomeTypeID' | 'lastExpenditureTypeID'
  read: (force?: boolean) => Promise<Reply<ItemType[]>>
  save: (draft: ItemDraft) => Promise<Reply>
  remove: (id: number) => Promise<Reply>
  /** The icons that an item can have. */
  icons: string[]
}

const icons = [...Array.from({ length: 20 }, (_, place) => String(place + 1)), '32']
/** The server knows them by the store that sends them. */
const own = { GroupID: 0, StoreID: 0 }

export const itemLists: Record<ItemSide, ItemList> = {
  1: {
    choose: txt('选择收入项目'),
    add: txt('新增收入项目'),
    last: 'lastIncomeTypeID',
    read: httpOtherIncome.getIncomeTypes,
    save: ({ id, name, Icon }) => httpOtherIncome[id ? 'updateIncomeType' : 'createIncomeType']({ ...own, IncomeTypeID: id, IncomeTypeName: name, Icon }),
    remove: httpOtherIncome.delIncomeType,
    icons,
  },
  2: {
    choose: txt('选择支出项目'),
    add: txt('新增支出项目'),
    last: 'lastExpenditureTypeID',
    read: httpOtherExpense.getExpenseTypes,
    save: ({ id, name, Icon }) => httpOtherExpense[id ? 'updateExpenseType' : 'createExpenseType']({ ...own, ExpenditureTypeID: id, ExpenditureTypeName: name, Icon }),
    remove: httpOtherExpense.delExpenseType,
    icons: [...icons, '21'],
  },
}

/** The items with the one that was used last in front. */
export const lastFirst = (side: ItemSide, items: readonly ItemType[]) => {
  const last = storage.get(itemLists[side].last)
  return [...items.filter(item => itemID(item) === last), ...items.filter(item => itemID(item) !== last)]
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    lastIncomeTypeID: number
    lastExpenditureTypeID: number
  }
}
