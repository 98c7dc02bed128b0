import type { ExpensesInvoiceType } from '#model/claim.ts'
import type { ExpenditureType, IncomeType } from '#model/finance.ts'
import type { Reply } from '#model/reply.ts'
import { httpExpenses } from '#src/datas/claim.ts'
import { httpOtherExpense, httpOtherIncome } from '#src/datas/finance.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** The item, such as rent, under which other income, other expenses and expense claims are booked. */
export type ItemType = IncomeType | ExpenditureType | ExpensesInvoiceType

/** 1 = income, 2 = expense. */
export type ItemSide = 1 | 2

/** 5 = expense claims. */
export type ItemListType = ItemSide | 5

export const itemID = (item: ItemType) => 'IncomeTypeID' in item
  ? item.IncomeTypeID
  : 'ExpenditureTypeID' in item ? item.ExpenditureTypeID : item.ID ?? 0
export const itemName = (item: ItemType) => 'IncomeTypeID' in item
  ? item.IncomeTypeName
  : 'ExpenditureTypeID' in item ? item.ExpenditureTypeName : item.Name

/** An item that is being edited; `id` 0 = a new one. */
export interface ItemDraft {
  id: number
  name: string
  Icon: string
}

interface ItemList {
  choose: string
  add: string
  /** The storage key for the id of the item that was used last. */
  last: 'lastIncomeTypeID' | 'lastExpenditureTypeID' | 'lastExpensesTypeID'
  read: (force?: boolean) => Promise<Reply<ItemType[]>>
  save: (draft: ItemDraft) => Promise<Reply>
  remove: (id: number) => Promise<Reply>
  icons: string[]
}

const icons = [...Array.from({ length: 20 }, (_, index) => String(index + 1)), '32']
/** Filled in by the server. */
const serverAssignedIDs = { GroupID: 0, StoreID: 0 }

export const itemLists: Record<ItemListType, ItemList> = {
  1: {
    choose: txt('选择收入项目'),
    add: txt('新增收入项目'),
    last: 'lastIncomeTypeID',
    read: httpOtherIncome.getIncomeTypes,
    save: ({ id, name, Icon }) =>
      httpOtherIncome[id ? 'updateIncomeType' : 'createIncomeType']({ ...serverAssignedIDs, IncomeTypeID: id, IncomeTypeName: name, Icon }),
    remove: httpOtherIncome.delIncomeType,
    icons,
  },
  2: {
    choose: txt('选择支出项目'),
    add: txt('新增支出项目'),
    last: 'lastExpenditureTypeID',
    read: httpOtherExpense.getExpenseTypes,
    save: ({ id, name, Icon }) =>
      httpOtherExpense[id ? 'updateExpenseType' : 'createExpenseType']({ ...serverAssignedIDs, ExpenditureTypeID: id, ExpenditureTypeName: name, Icon }),
    remove: httpOtherExpense.delExpenseType,
    icons: [...icons, '21'],
  },
  5: {
    choose: txt('报销项目'),
    add: txt('报销项目'),
    last: 'lastExpensesTypeID',
    read: async () => {
      const { Data, ...reply } = await httpExpenses.allExpensesInvoiceTypeList()
      return { ...reply, Data: Data && moveLastUsedFirst(5, Data) }
    },
    save: ({ id, name, Icon }) => httpExpenses.updateExpensesInvoiceType({ ...serverAssignedIDs, ID: id, Name: name, Icon }),
    remove: httpExpenses.delExpensesInvoiceType,
    icons,
  },
}

export const moveLastUsedFirst = (type: ItemListType, items: readonly ItemType[]) => {
  const last = storage.get(itemLists[type].last)
  return [...items.filter(item => itemID(item) === last), ...items.filter(item => itemID(item) !== last)]
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    lastIncomeTypeID: number
    lastExpenditureTypeID: number
    /** Removed when the form of the expense claim closes, so the next claim begins with the usual order of items. */
    lastExpensesTypeID: number
  }
}
