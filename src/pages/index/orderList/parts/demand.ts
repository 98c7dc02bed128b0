import type { PageQuery, Reply } from '#model/reply.ts'
import type { ReserveDemand, ReserveStat, ReserveStatQuery } from '#model/reserve.ts'
import { sum } from '#src/utils/compute.ts'

export interface Demand extends ReserveDemand {
  /** The stock that is left for this day, after the deliveries that are due on earlier days. */
  remain: number
  /** The quantity that is missing. If it is negative, there is enough. */
  need: number
}

/**
 * The quantity that is missing of each product, by day of delivery. Earlier deliveries take from the stock first. The report
 * begins with the latest day, so it is read backwards.
 */
export const groupDemandByDay = (report: readonly ReserveDemand[], hidesSufficientStock: boolean) => {
  const before = new Map<number, Demand>()
  const rows = report.toReversed().map((row): Demand => {
    const last = before.get(row.ProductID)
    const remain = last ? Math.max(0, sum([last.remain, -undeliveredOrAllCount(last)])) : row.StoreAmount
    const demand = { ...row, remain, need: sum([undeliveredOrAllCount(row), -remain]) }
    before.set(row.ProductID, demand)
    return demand
  })
  return Map.groupBy(rows.filter(({ need }) => !hidesSufficientStock || need > 0), ({ DeliveryDate }) => DeliveryDate)
}

/** The quantity that is still to be delivered or, if everything was delivered, the ordered quantity. */
export const undeliveredOrAllCount = ({ Amount, SendAmount }: ReserveDemand) => Amount > SendAmount ? sum([Amount, -SendAmount]) : Amount

type PendingRow<Row> = Row & { Status: 0 | 1 }

/**
 * Reads one page of what is still to be delivered. The server has one list for reservations without any delivery (0) and one
 * for those that were delivered in part (1). This returns both.
 */
export const fetchUndeliveredPage = async <Row>(
  read: (query: ReserveStatQuery) => Promise<Reply<Row[]>>,
  page: PageQuery,
  ID = 0,
): Promise<Reply<PendingRow<Row>[]>> => {
  const ask = async (Status: 0 | 1) => {
    const { Data = [], ...reply } = await read({ Status, Start: 0, End: 0, ID, OrderBy: 0, OrderField: '', StoreID: 0, ...page })
    return { ...reply, Data: Data.map(row => ({ ...row, Status })) }
  }
  const [open, begun] = [await ask(0), await ask(1)]
  if (open.ret !== 200) return open
  return { ...begun, Data: [...open.Data, ...begun.Data], Amount: sum([open.Amount, begun.Amount]) }
}

/** One row for each product. It adds up the reservations without any delivery and those that were delivered in part. */
export const mergeByGoods = (rows: readonly ReserveStat[]) => [
  ...Map.groupBy(rows, ({ ProductID }) => ProductID).values(),
].flatMap(([first, ...more]) => {
  if (!first) return []
  const total = (field: 'SendedAmount' | 'TotalAmount' | 'TotalCount') => sum([first, ...more].map(row => row[field]))
  const SendedAmount = total('SendedAmount')
  return { ...first, SendedAmount, TotalCount: total('TotalCount'), waitSend: sum([total('TotalAmount'), -SendedAmount]) }
})
