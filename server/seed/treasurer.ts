import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { unixSeconds, stamp } from '#server/requests/fields.ts'
import type { Shop } from '#server/seed/addDemoStore.ts'
import type { Random } from '#server/seed/random.ts'
import type { Unpaid } from '#server/seed/trader.ts'

const unpaidTotal = (documents: readonly Unpaid[]) => cents(sumOf(documents, ({ amount }) => amount))

const daysBefore = (date: Date, days: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate() - days)

/** Removes a party's documents before a day from the list, and returns them. */
const removeAndReturnUnpaid = (list: Unpaid[], partyID: number, beforeDate: Date) => {
  const chosen = list.filter(unpaid => unpaid.partyID === partyID && unpaid.orderDate < beforeDate)
  for (const unpaid of chosen) list.splice(list.indexOf(unpaid), 1)
  return chosen
}

/** Regular expenses: day of the month | kind | amount | remark */
const monthlyCosts = [
  [1, '房租', 2800, '店面租金'], [5, '工资', 8200, '员工工资'], [12, '水电费', 462.5, '电费和水费'], [18, '办公费', 89, '宽带'], [25, '运费', 160, '送货油费'],
] as const

/** What employees pay for the shop and claim back: day of the month | type of claim | amount | remark */
const monthlyClaims = [[4, 1, 32, '客户送货打车'], [11, 2, 45.5, '加班工作餐'], [17, 1, 12, '市场进货停车费'], [23, 3, 86.5, '给幸福里社区食堂送货的过路费和油费']] as const

/** Books everything that moves money but no products. */
export const createSimulatedTreasurer = (
  { callAsOwner, customers, suppliers, salespeople, findAccountID, readBalance, findTypeID }: Shop,
  { randomInteger, happens }: Random,
) => ({
  /** Most trade customers pay their sales after two weeks. The shop pays its purchases after three. */
  settleUnpaid: (at: Date, unpaidSales: Unpaid[], unpaidPurchases: Unpaid[]) => {
    for (const { CustomerID, isTrade } of customers) {
      const paidSales = isTrade && happens(0.6) ? removeAndReturnUnpaid(unpaidSales, CustomerID, daysBefore(at, 14)) : []
      if (paidSales.length) {
        callAsOwner(at, 'POST /collectionorder', {
          CustomerID, OrderDate: stamp(at), Pay: unpaidTotal(paidSales), SettleAccountID: findAccountID('微信'), OperatorID: salespeople[0],
          SalesOrderIDs: paidSales.map(({ OrderID }) => OrderID).join(),
        })
      }
    }
    for (const { SupplierID } of suppliers) {
      const paidPurchases = removeAndReturnUnpaid(unpaidPurchases, SupplierID, daysBefore(at, 21))
      if (paidPurchases.length) {
        callAsOwner(at, 'POST /paymentorder', {
          SupplierID, OrderDate: stamp(at), Pay: unpaidTotal(paidPurchases), SettleAccountID: findAccountID('银行卡'), OperatorID: salespeople[0],
          PurchaseOrderIDs: paidPurchases.map(({ OrderID }) => `${OrderID}_1`).join(),
        })
      }
    }
  },

  /** Transfers money to the bank account, and leaves about 800 in each other account. */
  depositCash: (at: Date) => {
    for (const name of ['现金', '微信', '支付宝']) {
      const Amount = Math.floor((readBalance(name) - 800) / 100) * 100
      if (Amount <= 0) continue
      callAsOwner(at, 'POST /accounttransfer', {
        OrderDatetime: stamp(at).slice(0, 10).replaceAll('-', ''), Amount, FromAccountID: findAccountID(name), TargetAccountID: findAccountID('银行卡'),
        FromAccount: name, TargetAccount: '银行卡', Desc: '',
      })
    }
  },

  payBills: (at: Date) => {
    for (const [day, kind, Pay, Desc] of monthlyCosts) {
      if (day !== at.getDate()) continue
      callAsOwner(at, 'POST /otherexpenditure', {
        ExpenditureTypeID: findTypeID('expendituretype', kind), Icon: '7', Counterparty: 0, CounterpartyID: 0,
        SettleAccountID: findAccountID('银行卡'), Pay, OrderDate: stamp(at), Desc, OperatorID: salespeople[0],
      })
    }
  },

  /** Claims of the last ten days aren't reimbursed yet. */
  addClaims: (at: Date, now: Date) => {
    for (const [day, ExpensesInvoiceTypeID, Price, Desc] of monthlyClaims) {
      if (day !== at.getDate()) continue
      callAsOwner(at, 'POST /expenses/invoice', {
        ExpensesInvoiceTypeID, ClerkID: salespeople[day % salespeople.length], Price, ExpensesTime: unixSeconds(at),
        Status: at < daysBefore(now, 10) ? 1 : 2, PayeeAccountTypeID: findAccountID('微信'), Desc,
      })
    }
  },

  sellWaste: (at: Date) => callAsOwner(at, 'POST /otherincome', {
    IncomeTypeID: findTypeID('incometype', '废品收入'), Icon: '5', Counterparty: 0, CounterpartyID: 0,
    SettleAccountID: findAccountID('现金'), Pay: randomInteger(18, 46), OrderDate: stamp(at), Desc: '纸箱', OperatorID: salespeople[0],
  }),
})
