import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { seconds, stamp } from '#server/requests/fields.ts'
import type { Shop } from '#server/seed/opening.ts'
import type { Chance } from '#server/seed/random.ts'
import type { Unpaid } from '#server/seed/trading.ts'

const sum = (documents: readonly Unpaid[]) => cents(sumOf(documents, ({ amount }) => amount))

const daysBefore = (date: Date, days: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate() - days)

/** Takes what a party's documents before some day come to off the list. */
const due = (list: Unpaid[], party: number, before: Date) => {
  const chosen = list.filter(unpaid => unpaid.party === party && unpaid.on < before)
  for (const unpaid of chosen) list.splice(list.indexOf(unpaid), 1)
  return chosen
}

/** What the shop spends beside goods: day of the month | kind | amount | remark. */
const bills = [
  [1, '房租', 2800, '店面租金'], [5, '工资', 8200, '员工工资'], [12, '水电费', 462.5, '电费和水费'], [18, '办公费', 89, '宽带'], [25, '运费', 160, '送货油费'],
] as const

/** What staff pay for the shop: day of the month | item | amount | remark. */
const errands = [[4, 1, 32, '客户送货打车'], [11, 2, 45.5, '加班工作餐'], [17, 1, 12, '市场进货停车费'], [23, 3, 86.5, '给幸福里社区食堂送货的过路费和油费']] as const

/** Everything that moves money without goods. */
export const treasurerOf = ({ hand, customers, suppliers, salespeople, account, balance, typeOf }: Shop, { whole, happens }: Chance) => ({
  /** Trade customers pay what is older than two weeks, most of them; suppliers get theirs after three. */
  settle: (at: Date, owed: Unpaid[], owing: Unpaid[]) => {
    for (const { CustomerID, isTrade } of customers) {
      const paid = isTrade && happens(0.6) ? due(owed, CustomerID, daysBefore(at, 14)) : []
      if (paid.length) {
        hand(at, 'POST /collectionorder', {
          CustomerID, OrderDate: stamp(at), Pay: sum(paid), SettleAccountID: account('微信'), OperatorID: salespeople[0],
          SalesOrderIDs: paid.map(({ OrderID }) => OrderID).join(),
        })
      }
    }
    for (const { SupplierID } of suppliers) {
      const paid = due(owing, SupplierID, daysBefore(at, 21))
      if (paid.length) {
        hand(at, 'POST /paymentorder', {
          SupplierID, OrderDate: stamp(at), Pay: sum(paid), SettleAccountID: account('银行卡'), OperatorID: salespeople[0],
          PurchaseOrderIDs: paid.map(({ OrderID }) => `${OrderID}_1`).join(),
        })
      }
    }
  },

  /** Takes the week's money to the bank and leaves some change. */
  bank: (at: Date) => {
    for (const name of ['现金', '微信', '支付宝']) {
      const Amount = Math.floor((balance(name) - 800) / 100) * 100
      if (Amount <= 0) continue
      hand(at, 'POST /accounttransfer', {
        OrderDatetime: stamp(at).slice(0, 10).replaceAll('-', ''), Amount, FromAccountID: account(name), TargetAccountID: account('银行卡'),
        FromAccount: name, TargetAccount: '银行卡', Desc: '',
      })
    }
  },

  payBills: (at: Date) => {
    for (const [day, kind, Pay, Desc] of bills) {
      if (day !== at.getDate()) continue
      hand(at, 'POST /otherexpenditure', {
        ExpenditureTypeID: typeOf('expendituretype', kind), Icon: '7', Counterparty: 0, CounterpartyID: 0,
        SettleAccountID: account('银行卡'), Pay, OrderDate: stamp(at), Desc, OperatorID: salespeople[0],
      })
    }
  },

  /** What was claimed lately is still to be paid back. */
  payBack: (at: Date, now: Date) => {
    for (const [day, ExpensesInvoiceTypeID, Price, Desc] of errands) {
      if (day !== at.getDate()) continue
      hand(at, 'POST /expenses/invoice', {
        ExpensesInvoiceTypeID, ClerkID: salespeople[day % salespeople.length], Price, ExpensesTime: seconds(at),
        Status: at < daysBefore(now, 10) ? 1 : 2, PayeeAccountTypeID: account('微信'), Desc,
      })
    }
  },

  sellWaste: (at: Date) => hand(at, 'POST /otherincome', {
    IncomeTypeID: typeOf('incometype', '废品收入'), Icon: '5', Counterparty: 0, CounterpartyID: 0,
    SettleAccountID: account('现金'), Pay: whole(18, 46), OrderDate: stamp(at), Desc: '纸箱', OperatorID: salespeople[0],
  }),
})
