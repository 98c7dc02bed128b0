import { onMounted, reactive } from 'vue'
import type { SettleAccount } from '#model/finance.ts'
import type { SalesLabel } from '#model/sales.ts'
import type { Warehouse } from '#model/stock.ts'
import type { ChosenUser } from '#src/app/parties/chosenParties.ts'
import { may } from '#src/app/rights.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { httpStore } from '#src/datas/store.ts'
import { usePage } from '#src/runtime/pages.ts'
import { mayHaveBeenSaved } from '#src/runtime/submission.ts'
import { storage } from '#src/runtime/storage.ts'
import type { GoodsForm } from './forms.ts'
import { fetchWarehouses, fetchStockUpdater } from './warehouses.ts'

/** What a document chooses from. */
export interface StoreLists {
  accounts: SettleAccount[]
  operators: ChosenUser[]
  warehouses: Warehouse[]
  labels: SalesLabel[]
}

/**
 * Whose a saved document may be: whose it is, though he has left the staff,
 * and for those who enter documents in the name of others whoever works here.
 */
export const operatorOptions = (
  operators: readonly ChosenUser[],
  { OperatorID, OperatorName = operatorName(operators, OperatorID) }: { OperatorID: number, OperatorName?: string },
  mayChange = may(),
): ChosenUser[] =>
  [{ id: OperatorID, name: OperatorName ?? '' }, ...mayChange ? operators.filter(({ id, hasLeft }) => id !== OperatorID && !hasLeft) : []]

/** Whoever enters a document stands first: it is his unless owner or master choose somebody else. */
const readOperators = async (lists: StoreLists) => {
  const user = storage.get('loginInfo')
  if (!user) return
  const own = { OperatorID: user.UserID, OperatorName: user.UserName }
  lists.operators = operatorOptions([], own)
  if (!may()) return
  const { ret, Data } = await httpStore.getStoreUsers()
  if (ret === 200 && Data) lists.operators = operatorOptions(Data.map(({ UserID, UserName }) => ({ id: UserID, name: UserName })), own)
}

/** All who work here, or have worked here and stand on the list. */
export const readStaff = async (lists: StoreLists) => {
  const { ret, Data } = await httpStore.getStoreUsers(true)
  if (ret === 200 && Data) {
    lists.operators = Data.map(({ UserID, UserName, IsValid }) => ({ id: UserID, name: UserName, hasLeft: Number(IsValid) === 0 }))
  }
}

const readLabels = async (lists: StoreLists) => {
  const { ret, Data } = await httpSalesOrder.getSaleTagList({ PageSize: 100, Page: 1 })
  if (ret === 200 && Data) lists.labels = Data
}

/** The home screen keeps them fresh; a page that was opened by a link may come before it. */
export const readMissingWarehouses = async (lists: StoreLists) => {
  if (!lists.warehouses.length) lists.warehouses = await fetchWarehouses() ?? []
}

/** Balances change with every document: they are read whenever the page is seen. */
export const readAccounts = async (lists: StoreLists) => {
  const { ret, Data } = await httpStore.getSettleacCounts(true)
  if (ret === 200 && Data) lists.accounts = Data
}

/** The lists as the phone knows them, until they are read. */
export const useStoreLists = () => reactive<StoreLists>({
  accounts: storage.get('settleAccountList') ?? [],
  operators: [],
  warehouses: storage.get('warehouseList') ?? [],
  labels: [],
})

export const readStoreLists = (lists: StoreLists, readNames = readOperators) =>
  Promise.all([readNames(lists), readLabels(lists), readMissingWarehouses(lists)])

/** The entry that was chosen, else the one that stands for no choice. */
export const accountOf = (accounts: SettleAccount[], accountID: number) =>
  accounts.find(({ SettleAccountID }) => SettleAccountID === accountID) ?? accounts.find(({ IsDefault }) => IsDefault) ?? accounts[0]

/** 0 stands for the main one. */
export const warehouseOf = (warehouses: Warehouse[], warehouseID: number) =>
  warehouses.find(({ WarehouseID, IsMain }) => warehouseID ? WarehouseID === warehouseID : IsMain)

/** The number of the warehouse that a document names, the main one too. */
export const resolveWarehouseID = (warehouseID: number, warehouses = storage.get('warehouseList') ?? []) =>
  warehouseOf(warehouses, warehouseID)?.WarehouseID ?? warehouseID

/**
 * Forms that come back with their page go on in the first warehouse where their own is out of use by now, with the stock that lies there:
 * in the other one there are no goods to choose. What may be saved already stays as it was sent.
 */
export const useOpenWarehouse = (lists: StoreLists, forms: () => readonly { form: GoodsForm, takesStock: boolean }[]) => {
  // A page that can't be drawn with what it kept begins anew, without these forms.
  if (usePage().restored) onMounted(async () => {
    lists.warehouses = await fetchWarehouses() ?? lists.warehouses
    const [first] = lists.warehouses
    if (first) await Promise.all(forms().map(async ({ form, takesStock }) => {
      if (warehouseOf(lists.warehouses, form.WarehouseID)) return
      const withStock = await fetchStockUpdater(first.WarehouseID, form.items, takesStock)
      if (withStock && !mayHaveBeenSaved(form)) Object.assign(form, { WarehouseID: first.WarehouseID, items: form.items.map(withStock) })
    }))
  })
}

export const operatorOf = (operators: ChosenUser[], userID: number) => operators.find(({ id }) => id === userID) ?? operators[0]

/** Whose a new document may be. */
export const operatorOptionsForNew = (operators: ChosenUser[], { seller }: { seller?: ChosenUser }) =>
  seller ? operatorOptions(operators, { OperatorID: seller.id, OperatorName: seller.name }) : operators

export const operatorName = (operators: readonly ChosenUser[], userID?: number) => operators.find(({ id }) => id === userID)?.name
