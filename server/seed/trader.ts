import { cents } from '#model/rounding.ts'
import { stamp } from '#server/requests/fields.ts'
import type { Shop } from '#server/seed/addDemoStore.ts'
import type { Random } from '#server/seed/random.ts'

type Goods = Shop['goods'][number]
type Customer = Shop['customers'][number]
type Basket = readonly (readonly [Goods, number])[]

/** A sale or purchase that isn't paid yet. */
export interface Unpaid {
  OrderID: number
  partyID: number
  amount: number
  orderDate: Date
}

const createLine = ({ ProductID }: Goods, Amount: number, Price: number) => {
  const TotalPrice = cents(Price * Amount)
  return { ProductID, Amount, Price, TotalPrice, TotalPriceFinal: TotalPrice }
}

type Line = ReturnType<typeof createLine>

const sumLines = (lines: readonly Line[]) => cents(lines.reduce((sum, { TotalPrice }) => sum + TotalPrice, 0))

/** Buys and sells products. Knows the stock, so that nothing is sold that isn't there. */
export const createSimulatedTrader = (
  { callAsOwner, goods, suppliers, salespeople, findAccountID }: Shop, { randomNumber, randomInteger, pickRandom, happens }: Random,
) => {
  const unpaidSales: Unpaid[] = []
  const unpaidPurchases: Unpaid[] = []
  const stockByProduct = new Map(goods.map(({ ProductID }) => [ProductID, 0]))
  const stockLeft = ({ ProductID }: Goods) => stockByProduct.get(ProductID) ?? 0
  const changeStock = (lines: readonly Line[], sign: 1 | -1) => {
    for (const { ProductID, Amount } of lines) stockByProduct.set(ProductID, (stockByProduct.get(ProductID) ?? 0) + sign * Amount)
  }
  const cardBalances = new Map<number, number>()
  const pickSettleAccountID = () => findAccountID(pickRandom(['微信', '微信', '微信', '现金', '支付宝'], 1)[0] ?? '现金')

  const buy = (at: Date, SupplierID: number, wanted: Basket) => {
    const lines = wanted.map(([item, amount]) => createLine(item, amount, cents(item.cost * (0.97 + randomNumber() * 0.06))))
    const total = sumLines(lines)
    const paid = happens(0.55)
    const OrderID = callAsOwner(at, 'POST /purchaseorder', {
      PurchaseOrder: {
        SupplierID, OrderDate: stamp(at), TotalPrice: total, TotalPriceFinal: total, Pay: paid ? total : 0,
        SettleAccountID: findAccountID('银行卡'), OperatorID: salespeople[0],
      },
      PurchaseOrderProducts: lines,
    })
    changeStock(lines, 1)
    if (!paid) unpaidPurchases.push({ OrderID, partyID: SupplierID, amount: total, orderDate: at })
  }

  return {
    unpaidSales,
    unpaidPurchases,

    /** Orders products whose stock is below `days` usual days of sales. The new stock lasts for `minDays` or a little longer. */
    restock: (at: Date, days: number, minDays: number) => {
      for (const { SupplierID } of suppliers) {
        const low = goods.filter(item => item.SupplierID === SupplierID && stockLeft(item) < item.demand * days)
        if (low.length) buy(at, SupplierID, low.map(item => [item, item.demand * randomInteger(minDays, minDays + 8)]))
      }
    },

    fillBasket: (productCount: number, maxAmount: number): Basket =>
      pickRandom(goods, productCount, ({ demand }) => demand).map(item => [item, item.retail > 40 ? 1 : randomInteger(1, maxAmount)]),

    sell: (at: Date, customer: Customer | undefined, wanted: Basket) => {
      const isTrade = customer?.isTrade ?? false
      const lines = wanted
        .map(([item, amount]) => createLine(item, Math.min(amount, stockLeft(item)), isTrade ? item.wholesale : item.retail))
        .filter(({ Amount }) => Amount > 0)
      if (!lines.length) return
      const total = sumLines(lines)
      // Trade customers don't pay the cents, and often pay later.
      const final = isTrade && total > 50 ? Math.floor(total) : total
      const isPaidLater = isTrade && happens(0.6)
      const cardBalance = (customer && cardBalances.get(customer.CustomerID)) ?? 0
      const CardPay = cardBalance >= final ? final : 0
      const OrderID = callAsOwner(at, 'POST /salesorderinfo', {
        SalesOrder: {
          CustomerID: customer?.CustomerID ?? 1, OrderDate: stamp(at), TotalPrice: total, TotalPriceFinal: final,
          Pay: isPaidLater || CardPay ? 0 : final, CardPay,
          SettleAccountID: pickSettleAccountID(), OperatorID: pickRandom(salespeople, 1)[0], Point: customer?.level ? Math.floor(final) : 0,
          LabelID: isPaidLater ? ',6' : '',
        },
        SaleOrderProducts: lines,
      })
      changeStock(lines, -1)
      if (customer && CardPay) cardBalances.set(customer.CustomerID, cardBalance - CardPay)
      if (isPaidLater && customer) unpaidSales.push({ OrderID, partyID: customer.CustomerID, amount: final, orderDate: at })
    },

    /** A member pays money onto the card and gets 10% on top. */
    recharge: (at: Date, { CustomerID }: Customer) => {
      const Pay = randomInteger(1, 3) * 100
      callAsOwner(at, 'PUT /customer/member/recharge', { CustomerID, PayType: findAccountID('微信'), Pay, GrantMoney: Pay / 10, GrantPoints: 0 })
      cardBalances.set(CustomerID, (cardBalances.get(CustomerID) ?? 0) + Pay * 1.1)
    },

    reserve: (at: Date, { CustomerID }: Customer, delivery: Date) => {
      const lines = pickRandom(goods, randomInteger(2, 4), ({ demand }) => demand).map(
        item => createLine(item, randomInteger(2, 6) * 2, item.wholesale),
      )
      const total = sumLines(lines)
      callAsOwner(at, 'POST /sales/reserveorder/v2', {
        ReserveOrder: {
          CustomerID, OrderDate: stamp(at), DeliveryDate: stamp(delivery).slice(0, 10), OperatorID: salespeople[0],
          TotalPrice: total, TotalPriceFinal: total,
          EarnestMoney: Math.floor(total / 30) * 10, SettleAccountID: findAccountID('微信'),
        },
        ReserveOrderProducts: lines,
      })
    },

    /** A walk-in customer returns one piece. */
    acceptReturn: (at: Date, item: Goods) => {
      const lines = [createLine(item, 1, item.retail)]
      callAsOwner(at, 'POST /salesreturnorderinfo', {
        SalesOrder: {
          CustomerID: 1, OrderDate: stamp(at), TotalPrice: item.retail, TotalPriceFinal: item.retail, Pay: item.retail,
          SettleAccountID: findAccountID('现金'), OperatorID: salespeople[0], Desc: '包装破损',
        },
        SaleOrderProducts: lines,
      })
      changeStock(lines, 1)
    },
  }
}
