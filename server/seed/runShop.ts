import { createSimulatedTreasurer } from '#server/seed/treasurer.ts'
import type { Shop } from '#server/seed/addDemoStore.ts'
import { createRandom } from '#server/seed/random.ts'
import { createSimulatedTrader } from '#server/seed/trader.ts'

const openingMinute = 7 * 60 + 30
const closingMinute = 21 * 60

/** Simulates the shop's business from its first day until `now`. */
export const runShop = (shop: Shop, openingDate: Date, now: Date) => {
  const random = createRandom(20_240_601)
  const { randomInteger, pickRandom, happens } = random
  const trader = createSimulatedTrader(shop, random)
  const treasurer = createSimulatedTreasurer(shop, random)

  const members = shop.customers.filter(({ level }) => level > 0)

  const serveCustomers = (date: Date, from: number, to: number, visits: number) => {
    const minutes = Array.from({ length: visits }, () => randomInteger(from, to)).sort((one, other) => one - other)
    for (const minute of minutes) {
      const at = new Date(date.getFullYear(), date.getMonth(), date.getDate(), 0, minute)
      const customer = happens(0.45) ? pickRandom(shop.customers, 1, ({ visits }) => visits)[0] : undefined
      trader.sell(at, customer, customer?.isTrade ? trader.fillBasket(randomInteger(2, 5), 8) : trader.fillBasket(randomInteger(1, 5), 3))
    }
  }

  trader.restock(openingDate, 1, 20)
  for (const date = new Date(openingDate); date.toDateString() !== now.toDateString(); date.setDate(date.getDate() + 1)) {
    const at = (hour: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate(), hour, randomInteger(0, 59))
    const isWeekend = date.getDay() % 6 === 0
    if (date.getDay() % 3 === 1) trader.restock(at(6), 7, 12)
    serveCustomers(date, openingMinute, closingMinute, Math.round(randomInteger(14, 21) * (isWeekend ? 1.35 : 1)))
    for (const item of pickRandom(shop.goods, happens(0.12) ? 1 : 0)) trader.acceptReturn(at(21), item)
    for (const member of pickRandom(members, happens(0.25) ? 1 : 0)) trader.recharge(at(18), member)
    if (date.getDay() === 1) treasurer.settleUnpaid(at(21), trader.unpaidSales, trader.unpaidPurchases)
    if (date.getDay() === 0) treasurer.depositCash(at(22))
    if (date.getDate() % 14 === 0) treasurer.sellWaste(at(21))
    const evening = at(21)
    treasurer.payBills(evening)
    treasurer.addClaims(evening, now)
  }

  pickRandom(shop.customers.filter(({ isTrade }) => isTrade), 4).forEach((customer, index) => {
    const day = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 10, randomInteger(0, 59))
    trader.reserve(day(index - 4), customer, day(index - 1))
  })

  // Adds some sales of today, even if the server is started early in the morning.
  const minutes = now.getHours() * 60 + now.getMinutes()
  const from = Math.min(openingMinute, Math.floor(minutes / 2))
  const to = Math.min(minutes, closingMinute)
  serveCustomers(now, from, to, Math.max(6, Math.round(17 * (to - from) / (closingMinute - openingMinute))))
}
