import { reactive } from 'vue'
import { isWalkIn } from '#model/customer.ts'
import { amountNeededToSettle } from '#model/unpaidAmount.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import { fetchLatestProducts } from '#src/app/goods/latestGoods.ts'
import { printedUnpaidAmount, type PrintOrderInfo } from '#src/app/print/printData.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpStore } from '#src/datas/store.ts'
import { httpSupplier } from '#src/datas/supplier.ts'
import { storage } from '#src/runtime/storage.ts'
import { getAccountString, getUnitName } from '#src/utils/names.ts'
import { isPurchase, type Receipt } from './receipt.ts'

const addSupplierDebt = async ({ order }: Receipt) => {
  const { SupplierID = 0 } = order
  if (SupplierID <= WalkInSupplierID) {
    order.AccumulativeArrears = 0
    return
  }
  const { ret, Data } = await httpSupplier.getSupplierById(SupplierID)
  if (ret === 200 && Data) order.AccumulativeArrears = Data.Payables
}

const addCustomerData = async ({ order }: Receipt) => {
  const { CustomerID = 0 } = order
  if (isWalkIn(CustomerID)) {
    order.CustomerMobile = ''
    order.AccumulativeArrears = undefined
    return
  }
  const { ret, Data } = await httpCustomer.getCustomerById(CustomerID)
  if (ret !== 200 || !Data) return
  order.CustomerMobile = Data.Mobile
  order.CustomerAddress ||= Data.Address
  order.AccumulativeArrears = Data.Receivables
}

const addUnitNames = async ({ products }: Receipt) => {
  const { ret, Data } = await httpProduct.getUnits()
  if (ret === 200) for (const line of products) line.UnitName = getUnitName(line.UnitID, Data)
}

/** For labels: a product may get its bar code after the document was saved, and reservations store none. */
const addLatestBarCodes = async ({ products }: Receipt) => {
  const { Data: latest } = await fetchLatestProducts(products)
  for (const line of products) line.BarCode = latest?.get(line.ProductID)?.BarCode ?? line.BarCode
}

const addAccountData = async (receipt: Receipt) => {
  const { ret, Data } = await httpStore.getSettleacCounts()
  if (ret !== 200) return
  const { SettleAccountID } = receipt.order
  const account = Data?.find(account => account.SettleAccountID === SettleAccountID)
  receipt.accountName = getAccountString(SettleAccountID, Data)
  receipt.QRCode = account?.UseQRCode ? account.QRCode : ''
}

const addStoreData = async (receipt: Receipt) => {
  const { ret, Data } = await httpStore.getStoreInfo(storage.get('loginInfo')?.StoreID ?? 0)
  if (ret === 200) receipt.storeInfo = Data
}

const addMemberSetting = async (receipt: Receipt) => {
  const { ret, Data } = await httpCustomer.memberSettingList()
  if (ret === 200) receipt.memberSetting = Data
}

/**
 * Starts with the data that the document's page has passed on, and adds the rest when the server replies. `complete`
 * resolves after that.
 */
export const startLoadingReceipt = ({ order, products, ...document }: PrintOrderInfo, currentDate: string) => {
  // A party may have paid without naming this document, so its unpaid amount is at most what the party owes in all.
  const isOwed = document.orderType === 'XSD' || document.orderType === 'JHD'
  const receipt: Receipt = reactive({
    ...document,
    order,
    products: products.map(line => ({ ...line, Amount: Math.abs(Number(line.Amount)) })),
    UserName: document.UserName ?? storage.get('loginInfo')?.UserName ?? '',
    accountName: '',
    QRCode: '',
    get arrears() {
      return amountNeededToSettle(printedUnpaidAmount(order), isOwed ? this.order.AccumulativeArrears : undefined)
    },
    currentDate,
  })
  const addParty = isPurchase(receipt) ? addSupplierDebt : addCustomerData
  const complete = Promise.all([addParty, addUnitNames, addAccountData, addStoreData, addMemberSetting].map(add => add(receipt)))
  // Only labels have bar codes, so print slips don't wait for them.
  void addLatestBarCodes(receipt)
  return { receipt, complete }
}
