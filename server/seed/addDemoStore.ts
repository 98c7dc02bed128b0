import { calculateCheckDigit } from '#model/barCodes.ts'
import { round } from '#model/rounding.ts'
import { addUser } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import type { Services } from '#server/requests/services.ts'
import { demoCustomers, demoGoods, demoStaff, demoSuppliers, type DemoGoods } from '#server/seed/demoData.ts'
import { createOwnerClient } from '#server/seed/ownerClient.ts'
import { smsKinds } from '#server/sms/storeSms.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'

const createBarCode = (index: number) => {
  const digits = `697${String(410_120_000 + index * 37)}`
  return `${digits}${calculateCheckDigit(digits)}`
}

const roundToTenths = (price: number) => round(price, 1)

/** `share` is the part of the retail margin that the customer pays. */
const calculateTradePrice = ({ cost, retail }: DemoGoods, share: number) => roundToTenths(cost + (retail - cost) * share)

/** Creates the demo store with its employees, products, customers and suppliers. */
export const addDemoStore = (
  db: Db, services: Services, { mobile, PasswordHash }: { mobile: string, PasswordHash: string }, openingDate: Date,
) => {
  const owner = addUser(db, { UserName: '陈晨', Mobile: mobile, PasswordHash, IsDemo: 1 }, openingDate)
  const StoreID = createStore(db, owner, { ShopName: '和顺粮油副食', IndustryID: 2, BusinessMode: 3, Address: '幸福里小区南门3号商铺', Tel: mobile }, openingDate)
  const callAsOwner = createOwnerClient(db, services, owner, StoreID)
  // The demo store shows all functions, so members and messages are switched on.
  callAsOwner(openingDate, 'PUT /customer/member/setting', { ISDiscount: 1, ISPoint: 1, Before: { ISDiscount: 0, ISPoint: 0 } })
  for (const { SmsTypeSettingID } of smsKinds) callAsOwner(openingDate, 'PUT /sms/smstypesetting', { SmsTypeSettingID, Status: 1 })

  const staff = demoStaff.map(({ UserName, RoleID }, index) => {
    const Mobile = String(BigInt(mobile) + BigInt(index + 1))
    const UserID = addUser(db, { UserName, Mobile, PasswordHash, IsDemo: 1, Maker: owner }, openingDate)
    joinStore(db, StoreID, UserID, RoleID, openingDate)
    return { UserID, RoleID }
  })

  const addNamedRecords = <Name extends string>(address: string, names: Iterable<Name>, body: (name: Name) => object) =>
    new Map([...new Set(names)].map((name): [Name, number] => [name, callAsOwner(openingDate, address, body(name))]))

  const suppliers = demoSuppliers.map(({ suppliedCategories, ...supplier }) => ({
    ...supplier,
    suppliedCategories,
    SupplierID: callAsOwner(openingDate, 'POST /supplier', supplier),
  }))
  const categories = addNamedRecords(
    'POST /producttype',
    demoGoods.map(({ category }) => category),
    ProductTypeName => ({ ProductTypeName, ParentID: 0, Path: '' }),
  )
  const units = addNamedRecords('POST /unit', demoGoods.map(({ unit }) => unit), UnitName => ({ UnitName }))

  const goods = demoGoods.map((item, index) => {
    const wholesale = calculateTradePrice(item, 0.5)
    const supplier = suppliers.find(({ suppliedCategories }) => suppliedCategories.includes(item.category))
    const ProductID = callAsOwner(openingDate, 'POST /product', {
      ProductName: item.ProductName, Spec: item.Spec, BarCode: createBarCode(index), ProductNumber: `HS${String(index + 1).padStart(4, '0')}`,
      ProductTypeID: categories.get(item.category), UnitID: units.get(item.unit), SupplierID: supplier?.SupplierID,
      PurchaseCost: item.cost, RetailPrice: item.retail, WholesalePrice: wholesale, AgentPrice: calculateTradePrice(item, 0.35),
      MinStock: item.demand * 7, MaxStock: item.demand * 80, Status: 1, IsMaterial: 1,
    })
    return { ...item, ProductID, wholesale, SupplierID: supplier?.SupplierID ?? 0 }
  })

  const salespeople = [owner, ...staff.filter(({ RoleID }) => RoleID === 1 || RoleID === 4).map(({ UserID }) => UserID)]
  const labels = addNamedRecords('POST /customer/customerlabelpost', demoCustomers.flatMap(({ tags }) => tags), LabelName => ({ LabelName }))
  const customers = demoCustomers.map(({ visits, isTrade, tags, ...customer }, index) => {
    const level = isTrade ? 0 : index % 3 + 1
    const CustomerID = callAsOwner(openingDate, 'POST /customer', {
      ...customer, CustomerNumber: `K${String(index + 1).padStart(3, '0')}`, Mobile: `1370451${String(1000 + index * 131)}`,
      CustomerType: isTrade ? 1 : 0, MemberLevel: level, MemberNumber: level ? `88${String(index + 1).padStart(4, '0')}` : '',
      OperatorID: salespeople[index % salespeople.length],
      LabelID: tags.map(tag => labels.get(tag)).join(),
    })
    return { ...customer, CustomerID, visits, isTrade, level }
  })

  const accounts = new Map(db
    .all<{ SettleAccountName: string, SettleAccountID: number }>(
      'select SettleAccountName, SettleAccountID from settleaccount where StoreID = ?',
      StoreID,
    )
    .map(({ SettleAccountName, SettleAccountID }) => [SettleAccountName, SettleAccountID]))
  const findAccountID = (name: string) => accounts.get(name) ?? 0
  // Money that the owner put into the shop.
  callAsOwner(openingDate, 'PUT /settleaccount', {
    SettleAccountID: findAccountID('银行卡'), SettleAccountName: '银行卡', AccountTypeID: 2, Balance: 80_000, Before: { Balance: 0 },
  })

  return {
    StoreID, owner, callAsOwner, goods, customers, suppliers, salespeople, findAccountID,
    readBalance: (name: string) => balanceOf({ db, StoreID }, 'account', findAccountID(name)),
    findTypeID: (table: 'incometype' | 'expendituretype', name: string) => {
      const [ID, column] = table === 'incometype' ? ['IncomeTypeID', 'IncomeTypeName'] : ['ExpenditureTypeID', 'ExpenditureTypeName']
      return db.get<{ ID: number }>(`select ${ID} as ID from ${table} where StoreID = ? and ${column} = ?`, StoreID, name)?.ID
    },
  }
}

export type Shop = ReturnType<typeof addDemoStore>
