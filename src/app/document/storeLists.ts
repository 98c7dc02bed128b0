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

/** The store's lists from which the user chooses for a document. */
export interface StoreLists {
  accounts: SettleAccount[]
  operators: ChosenUser[]
  warehouses: Warehouse[]
  labels: SalesLabel[]
}

/**
 * Who can be chosen as operator of a saved document: its current operator, even if they have left the store; and all
 * employees, if the user may enter documents for others.
 */
export const operatorOptions = (
  operators: readonly ChosenUser[],
  { OperatorID, OperatorName = operatorName(operators, OperatorID) }: { OperatorID: number, OperatorName?: string },
  mayChange = may(),
): ChosenUser[] =>
  [{ id: OperatorID, name: OperatorName ?? '' }, ...mayChange ? operators.filter(({ id, hasLeft }) => id !== OperatorID && !hasLeft) : []]

/** Lists the signed-in user first: they are the operator of a new document, unless the owner or a manager chooses another one. */
const readOperators = async (lists: StoreLists) => {
  const user = storage.get('loginInfo')
  if (!user) return
  const self = { OperatorID: user.UserID, OperatorName: user.UserName }
  lists.operators = operatorOptions([], self)
  if (!may()) return
  const { ret, Data } = await httpStore.getStoreUsers()
  if (ret === 200 && Data) lists.operators = operatorOptions(Data.map(({ UserID, UserName }) => ({ id: UserID, name: UserName })), self)
}

/** Reads all employees into `operators`, also former ones who are still on the staff list. */
export const readCurrentAndFormerOperators = async (lists: StoreLists) => {
  const { ret, Data } = await httpStore.getStoreUsers(true)
  if (ret === 200 && Data) {
    lists.operators = Data.map(({ UserID, UserName, IsValid }) => ({ id: UserID, name: UserName, hasLeft: Number(IsValid) === 0 }))
  }
}

const readLabels = async (lists: StoreLists) => {
  const { ret, Data } = await httpSalesOrder.getSaleTagList({ PageSize: 100, Page: 1 })
  if (ret === 200 && Data) lists.labels = Data
}

/** Usually the home screen has read the warehouses already, but a page that was opened by a link may come first. */
export const readWarehousesIfMissing = async (lists: StoreLists) => {
  if (!lists.warehouses.length) lists.warehouses = await fetchWarehouses() ?? []
}

/** Every document changes balances, so pages read them whenever they are shown. */
export const readAccounts = async (lists: StoreLists) => {
  const { ret, Data } = await httpStore.getSettleacCounts(true)
  if (ret === 200 && Data) lists.accounts = Data
}

/** Begins with the lists that are stored on the phone, until the latest ones are read. */
export const useCachedStoreLists = () => reactive<StoreLists>({
  accounts: storage.get('settleAccountList') ?? [],
  operators: [],
  warehouses: storage.get('warehouseList') ?? [],
  labels: [],
})

export const readStoreLists = (lists: StoreLists, readNames = readOperators) =>
  Promise.all([readNames(lists), readLabels(lists), readWarehousesIfMissing(lists)])

/** The chosen account, otherwise the default one. */
export const accountOrDefault = (accounts: SettleAccount[], accountID: number) =>
  accounts.find(({ SettleAccountID }) => SettleAccountID === accountID) ?? accounts.find(({ IsDefault }) => IsDefault) ?? accounts[0]

/** `warehouseID` 0 means the main warehouse. */
export const findWarehouseByID = (warehouses: Warehouse[], warehouseID: number) =>
  warehouses.find(({ WarehouseID, IsMain }) => warehouseID ? WarehouseID === warehouseID : IsMain)

/** The id of the warehouse that a document names: 0 means the main one, and is replaced by its id. */
export const warehouseIDOrMainIfZero = (warehouseID: number, warehouses = storage.get('warehouseList') ?? []) =>
  findWarehouseByID(warehouses, warehouseID)?.WarehouseID ?? warehouseID

/**
 * After a page was restored: if the warehouse of a form is out of use by now, the form changes to the first one and its
 * stock, since the old one has no products to choose. A form that may be saved already stays as it was sent.
 */
export const useClosedWarehouseReplacement = (lists: StoreLists, forms: () => readonly { form: GoodsForm, takesStock: boolean }[]) => {
  // Reads the forms only once the page is drawn. If an older release has stored them, drawing may fail: then the page opens
  // again without them.
  if (usePage().restored) onMounted(async () => {
    lists.warehouses = await fetchWarehouses() ?? lists.warehouses
    const [first] = lists.warehouses
    if (first) await Promise.all(forms().map(async ({ form, takesStock }) => {
      if (findWarehouseByID(lists.warehouses, form.WarehouseID)) return
      const withStock = await fetchStockUpdater(first.WarehouseID, form.items, takesStock)
      if (withStock && !mayHaveBeenSaved(form)) Object.assign(form, { WarehouseID: first.WarehouseID, items: form.items.map(withStock) })
    }))
  })
}

export const operatorOf = (operators: ChosenUser[], userID: number) => operators.find(({ id }) => id === userID) ?? operators[0]

/** A return belongs to the `seller` of the returned sale, so they come first. */
export const operatorOptionsWithSellerFirst = (operators: ChosenUser[], { seller }: Pick<GoodsForm, 'seller'>) =>
  seller ? operatorOptions(operators, { OperatorID: seller.id, OperatorName: seller.name }) : operators

export const operatorName = (operators: readonly ChosenUser[], userID?: number) => operators.find(({ id }) => id === userID)?.name
