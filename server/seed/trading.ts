import { cents } from '#model/rounding.ts'
import { stamp } from '#server/requests/fields.ts'
import type { Shop } from '#server/seed/opening.ts'
import type { Chance } from '#server/seed/random.ts'

type Goods = Shop['goods'][number]
type Customer = Shop['customers'][number]
type Basket = readonly (readonly [Goods, number])[]

/** A document that waits for its money. */
export interface Unpaid {
  OrderID: number
  party: number
  amount: number
  on: Date
}

const line = ({ ProductID }: Goods, Amount: number, Price: number) => {
  const TotalPrice = cents(Price * Amount)
  return { ProductID, Amount, Price, TotalPrice, TotalPriceFinal: TotalPrice }
}

type Line = ReturnType<typeof line>

const totalOf = (lines: readonly Line[]) => cents(lines.reduce((sum, { TotalPrice }) => sum + TotalPrice, 0))

/** Buying and selling, with an eye on the shelves: nothing is sold that isn't there. */
export const traderOf = ({ hand, goods, suppliers, salespeople, account }: Shop, { next, whole, some, happens }: Chance) => {
  const owed: Unpaid[] = []
  const owing: Unpaid[] = []
  const shelves = new Map(goods.map(({ ProductID }) => [ProductID, 0]))
  const left = ({ ProductID }: Goods) => shelves.get(ProductID) ?? 0
  const move = (lines: readonly Line[], sign: 1 | -1) => {
    for (const { ProductID, Amount } of lines) shelves.set(ProductID, (shelves.get(ProductID) ?? 0) + sign * Amount)
  }
  /** What is left on members' cards. */
  const cards = new Map<number, number>()
  const till = () => account(some(['微信', '微信', '微信', '现金', '支付宝'], 1)[0] ?? '现金')

  const buy = (at: Date, SupplierID: number, wanted: Basket) => {
    const lines = wanted.map(([item, amount]) => line(item, amount, cents(item.cost * (0.97 + next() * 0.06))))
    const total = totalOf(lines)
    const paid = happens(0.55)
    const OrderID = hand(at, 'POST /purchaseorder', {
      PurchaseOrder: {
        SupplierID, OrderDate: stamp(at), TotalPrice: total, TotalPriceFinal: total, Pay: paid ? total : 0,
        SettleAccountID: account('银行卡'), OperatorID: salespeople[0],
      },
      PurchaseOrderProducts: lines,
    })
    move(lines, 1)
    if (!paid) owing.push({ OrderID, party: SupplierID, amount: total, on: at })
  }

  return {
    owed,
    owing,

    /** Orders from each supplier what has fallen below a share of its usual stock. */
    restock: (at: Date, days: number, supply: number) => {
      for (const { SupplierID } of suppliers) {
        const low = goods.filter(item => item.SupplierID === SupplierID && left(item) < item.pace * days)
        if (low.length) buy(at, SupplierID, low.map(item => [item, item.pace * whole(supply, supply + 8)]))
      }
    },

    basket: (pieces: number, most: number): Basket =>
      some(goods, pieces, ({ pace }) => pace).map(item => [item, item.retail > 40 ? 1 : whole(1, most)]),

    sell: (at: Date, customer: Customer | undefined, wanted: Basket) => {
      const isTrade = customer?.isTrade ?? false
      const lines = wanted
        .map(([item, amount]) => line(item, Math.min(amount, left(item)), isTrade ? item.wholesale : item.retail))
        .filter(({ Amount }) => Amount > 0)
      if (!lines.length) return
      const total = totalOf(lines)
      // Trade customers have the small change taken off, and pay later.
      const final = isTrade && total > 50 ? Math.floor(total) : total
      const later = isTrade && happens(0.6)
      const card = (customer && cards.get(customer.CustomerID)) ?? 0
      const CardPay = card >= final ? final : 0
      const OrderID = hand(at, 'POST /salesorderinfo', {
        SalesOrder: {
          CustomerID: customer?.CustomerID ?? 1, OrderDate: stamp(at), TotalPrice: total, TotalPriceFinal: final,
          Pay: later || CardPay ? 0 : final, CardPay,
          SettleAccountID: till(), OperatorID: some(salespeople, 1)[0], Point: customer?.level ? Math.floor(final) : 0,
          LabelID: later ? ',6' : '',
        },
        SaleOrderProducts: lines,
      })
      move(lines, -1)
      if (customer && CardPay) cards.set(customer.CustomerID, card - CardPay)
      if (later && customer) owed.push({ OrderID, party: customer.CustomerID, amount: final, on: at })
    },

    /** A member puts money on the card and gets some on top. */
    recharge: (at: Date, { CustomerID }: Customer) => {
      const Pay = whole(1, 3) * 100
      hand(at, 'PUT /customer/member/recharge', { CustomerID, PayType: account('微信'), Pay, GrantMoney: Pay / 10, GrantPoints: 0 })
      cards.set(CustomerID, (cards.get(CustomerID) ?? 0) + Pay * 1.1)
    },

    /** A trade customer orders for a day to come. */
    reserve: (at: Date, { CustomerID }: Customer, delivery: Date) => {
      const lines = some(goods, whole(2, 4), ({ pace }) => pace).map(item => line(item, whole(2, 6) * 2, item.wholesale))
      const total = totalOf(lines)
      hand(at, 'POST /sales/reserveorder/v2', {
        ReserveOrder: {
          CustomerID, OrderDate: stamp(at), DeliveryDate: stamp(delivery).slice(0, 10), OperatorID: salespeople[0],
          TotalPrice: total, TotalPriceFinal: total,
          EarnestMoney: Math.floor(total / 30) * 10, SettleAccountID: account('微信'),
        },
        ReserveOrderProducts: lines,
      })
    },

    /** Somebody brings a piece back. */
    takeBack: (at: Date, item: Goods) => {
      const lines = [line(item, 1, item.retail)]
      hand(at, 'POST /salesreturnorderinfo', {
        SalesOrder: {
          CustomerID: 1, OrderDate: stamp(at), TotalPrice: item.retail, TotalPriceFinal: item.retail, Pay: item.retail,
          SettleAccountID: account('现金'), OperatorID: salespeople[0], Desc: '包装破损',
        },
        SaleOrderProducts: lines,
      })
      move(lines, 1)
    },
  }
}
