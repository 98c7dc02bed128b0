import { treasurerOf } from '#server/seed/funds.ts'
import type { Shop } from '#server/seed/opening.ts'
import { chance } from '#server/seed/random.ts'
import { traderOf } from '#server/seed/trading.ts'

const opening = 7 * 60 + 30
const closing = 21 * 60

/** Runs the shop from its first day to this moment. */
export const runShop = (shop: Shop, opened: Date, now: Date) => {
  const luck = chance(20_240_601)
  const { whole, some, happens } = luck
  const trader = traderOf(shop, luck)
  const treasurer = treasurerOf(shop, luck)

  const members = shop.customers.filter(({ level }) => level > 0)

  const serve = (date: Date, from: number, to: number, visits: number) => {
    const minutes = Array.from({ length: visits }, () => whole(from, to)).sort((one, other) => one - other)
    for (const minute of minutes) {
      const at = new Date(date.getFullYear(), date.getMonth(), date.getDate(), 0, minute)
      const customer = happens(0.45) ? some(shop.customers, 1, ({ visits }) => visits)[0] : undefined
      trader.sell(at, customer, customer?.isTrade ? trader.basket(whole(2, 5), 8) : trader.basket(whole(1, 5), 3))
    }
  }

  trader.restock(opened, 1, 20)
  for (const date = new Date(opened); date.toDateString() !== now.toDateString(); date.setDate(date.getDate() + 1)) {
    const at = (hour: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate(), hour, whole(0, 59))
    const isWeekend = date.getDay() % 6 === 0
    if (date.getDay() % 3 === 1) trader.restock(at(6), 7, 12)
    serve(date, opening, closing, Math.round(whole(14, 21) * (isWeekend ? 1.35 : 1)))
    for (const item of some(shop.goods, happens(0.12) ? 1 : 0)) trader.takeBack(at(21), item)
    for (const member of some(members, happens(0.25) ? 1 : 0)) trader.recharge(at(18), member)
    if (date.getDay() === 1) treasurer.settle(at(21), trader.owed, trader.owing)
    if (date.getDay() === 0) treasurer.bank(at(22))
    if (date.getDate() % 14 === 0) treasurer.sellWaste(at(21))
    const evening = at(21)
    treasurer.payBills(evening)
    treasurer.payBack(evening, now)
  }

  some(shop.customers.filter(({ isTrade }) => isTrade), 4).forEach((customer, index) => {
    const day = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 10, whole(0, 59))
    trader.reserve(day(index - 4), customer, day(index - 1))
  })

  // Whoever starts the store in the early morning finds sales of this day all the same.
  const minutes = now.getHours() * 60 + now.getMinutes()
  const from = Math.min(opening, Math.floor(minutes / 2))
  const to = Math.min(minutes, closing)
  serve(now, from, to, Math.max(6, Math.round(17 * (to - from) / (closing - opening))))
}
