import { Right } from '#model/rights.ts'
import type { SalesIndexRow, StatPeriod } from '#model/stat.ts'
import { everyone, may } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { dayOf } from '#server/requests/fields.ts'
import { get } from '#server/requests/http.ts'
import { soldOrders, moneySumSql } from '#server/stat/netSales.ts'

export const homePeriods = (now: Date): [StatPeriod, first: string, last: string][] => {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  const yesterday = dayOf(new Date(year, month, day - 1))
  return [
    ['today', dayOf(now), dayOf(now)],
    ['yesterday', yesterday, yesterday],
    ['month', dayOf(new Date(year, month, 1)), dayOf(new Date(year, month + 1, 0))],
    ['premonth', dayOf(new Date(year, month - 1, 1)), dayOf(new Date(year, month, 0))],
  ]
}

export const homeRoutes = [
  get('/stat/salesindex/:user', call => {
    const { db, StoreID, UserID, params, now } = call
    const operator = !may(call) && may(call, Right.ownSalesFigures) ? UserID : Number(params.user)
    return done(homePeriods(now).map(([Date, first, last]): SalesIndexRow => {
      const sold = db.get<Omit<SalesIndexRow, 'Date'>>(`
        select ${moneySumSql('TotalPriceFinal')} as TotalPrice, ${moneySumSql('Profit')} as Profit, count(*) filter (where not IsReturn) as Count
        from ${soldOrders} where ?4 in (0, OperatorID)`, StoreID, first, `${last}T23:59:59`, operator)
      ?? { TotalPrice: 0, Profit: 0, Count: 0 }
      // Only the owner and managers see the profit.
      return { Date, ...sold, Profit: may(call) ? sold.Profit : 0 }
    }))
  }, everyone),
]
