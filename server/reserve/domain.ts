import { z } from 'zod'
import type { ReserveDemand, ReserveOrder, ReserveOrderInfo, ReserveOrderProduct, ReserveStat, ReserveStatLine } from '#model/reserve.ts'
import { Right } from '#model/rights.ts'
import type { SalesOrder } from '#model/sales.ts'
import { specSql } from '#server/goods/goodsFields.ts'
import { stockSql } from '#server/goods/productSql.ts'
import { findNextNumber, assignNumber, versionSql } from '#server/ledger/documentNumbers.ts'
import { everyone, forbid, may } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { flag, int, dateTime, paging } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'
import { selectAll, pageReply, betweenDates, type Condition } from '#server/requests/listQuery.ts'
import { reservationRights, reservationOperatorIDFilter, seesOnlyOwnReservations } from '#server/reserve/deliveries.ts'
import { removeReservation, saveReservation, sentReservation } from '#server/reserve/saveReservation.ts'
import { reserveTables } from '#server/reserve/tables.ts'

const requireReservation = (call: Call, OrderID: number, Version = 0) => {
  const { db, StoreID, UserID } = call
  const order = db.get<ReserveOrder>(
    `select *, ${versionSql('reserveorder', 'XSDD')} from reserveorder where StoreID = ? and OrderID = ?`,
    StoreID, OrderID,
  ) ?? refuse('订单不存在或已被删除')
  if (order.OperatorID !== UserID && seesOnlyOwnReservations(call)) forbid()
  checkVersionIsCurrent(call, order, Version)
  return order
}

const createReservation = (call: Call, sent: z.infer<typeof sentReservation>) => {
  if (!may(call, Right.reserve)) forbid()
  const OrderID = assignNumber(call, 'XSDD', sent.RequestID, mayCorrect(call, Right.reserve))
  saveReservation(call, OrderID, sent)
  return created(OrderID)
}

const isUndeliveredSql = 'StoreID = ? and Amount > SendedAmount'

const statQuery = z.object({ ...paging, Status: int, ID: int, Start: dateTime, End: dateTime })

/** Lines that aren't fully delivered, of reservations with one status. */
const buildUndeliveredLinesQuery = (call: Call, { Status, ID, Start, End }: z.infer<typeof statQuery>) => ({
  from: 'reserveorderproduct as line join reserveorder using (StoreID, OrderID)',
  where: [
    [`${isUndeliveredSql} and Status = ?`, call.StoreID, Status],
    betweenDates(Start, End),
    ID !== 0 && ['ProductID = ?', ID],
    ['? in (0, OperatorID)', reservationOperatorIDFilter(call)],
  ] satisfies (Condition | false)[],
})

export const reserve: Domain = {
  tables: reserveTables,
  routes: [
    get('/sales/reserveorder/orderid', call => done(findNextNumber(call, 'XSDD')), everyone),

    get('/sales/reserveorder/:order', call => {
      const { db, StoreID } = call
      const ReserveOrder = requireReservation(call, Number(call.params.order))
      const ReserveOrderProducts = db.all<ReserveOrderProduct>(`
        select line.*, RetailPrice, WholesalePrice, AgentPrice, PurchaseCost, IsZeroStock
        from reserveorderproduct as line left join product using (StoreID, ProductID)
        where line.StoreID = ? and line.OrderID = ? order by OrderProductID`, StoreID, ReserveOrder.OrderID)
      return done<ReserveOrderInfo>({ ReserveOrder, ReserveOrderProducts })
    }, { right: reservationRights }),

    post('/sales/reserveorder', sentReservation, createReservation, { right: Right.reserve }),

    post('/sales/reserveorder/v2', sentReservation, (call, sent) => {
      if (!sent.ReserveOrder.IsUpdate) return createReservation(call, sent)
      const { OrderID, Version } = sent.ReserveOrder
      saveReservation(call, requireReservation(call, OrderID, Version).OrderID, sent)
      return saved()
    }, { right: reservationRights }),

    del('/sales/reserveorder/:order', call => {
      removeReservation(call, requireReservation(call, Number(call.params.order)).OrderID)
      return done()
    }, { right: Right.deleteReservation }),

    post('/sales/reserveorder/list', z.object({
      Type: int, OperatorID: int, StartDate: dateTime, EndDate: dateTime, Status: int, WithOpen: flag,
    }), (call, asked) => {
      const OperatorID = reservationOperatorIDFilter(call) || asked.OperatorID
      const [days, ...ends] = betweenDates(asked.StartDate, asked.EndDate, asked.Type === 2 ? 'DeliveryDate' : 'OrderDate')
      return done(selectAll<ReserveOrder>(call, {
        // Shows the customer's current name, since people search for that one. Shows the first product names only.
        columns: `reserveorder.*, substr(ProductNames, 1, 100) as ProductNames, coalesce((select Name from customer
          where customer.StoreID = reserveorder.StoreID and customer.CustomerID = reserveorder.CustomerID), CustomerName) as CustomerName`,
        from: 'reserveorder',
        // No shop has as many, but somebody could enter them to fill the server's memory.
        order: 'OrderDate desc, OrderID desc limit 20000',
        where: [
          ['StoreID = ?', call.StoreID],
          // The home screen (`WithOpen`) also counts open reservations outside the chosen days.
          [`${days} or ? and Status < 2`, ...ends, asked.WithOpen],
          OperatorID !== 0 && ['OperatorID = ?', OperatorID],
          asked.Status !== -1 && ['Status = ?', asked.Status],
        ],
      }))
    }, { right: Right.seeReservations }),

    /**
     * The products that open reservations need: in total (1), or by day of delivery (2). The page reads the list from its
     * end, so that the earliest delivery uses the stock first.
     */
    get('/sales/reserveorder/report/:statisticsType/list', call => {
      const { db, StoreID, params } = call
      const day = params.statisticsType === '2' ? `substr(DeliveryDate, 1, 10) || ' 00:00:00'` : `''`
      return done(db.all<ReserveDemand>(`
        select demand.*, ProductName, Spec, ${stockSql()} as StoreAmount from (
          select ProductID, sum(Amount) as Amount, sum(SendedAmount) as SendAmount, ${day} as DeliveryDate
          from reserveorderproduct join reserveorder using (StoreID, OrderID)
          where ${isUndeliveredSql} and ? in (0, OperatorID) group by ProductID, 4
        ) as demand join product using (ProductID)
        order by DeliveryDate desc, ProductID`, StoreID, reservationOperatorIDFilter(call)))
    }, { right: Right.seeReservations }),

    post('/sales/reserveorder/stat/status', statQuery, (call, asked) => pageReply<ReserveStat>(call, {
      ...buildUndeliveredLinesQuery(call, asked),
      group: 'ProductID',
      columns: `ProductID, (select ProductName from product where product.ProductID = line.ProductID) as ProductName, ${specSql('line')},
        round(sum(SendedAmount), 4) as SendedAmount, round(sum(Amount), 4) as TotalAmount, count(distinct OrderID) as TotalCount`,
      order: 'ProductID',
    }, asked), { right: Right.seeReservations }),

    post('/sales/reserveorder/stat/list/status', statQuery, (call, asked) => pageReply<ReserveStatLine>(call, {
      ...buildUndeliveredLinesQuery(call, asked),
      columns: 'OrderID, OrderProductID, CustomerName, Spec, Amount, SendedAmount, line.Created, DeliveryDate',
      order: 'DeliveryDate, OrderID',
    }, asked), { right: Right.seeReservations }),

    // Adds a comma, since the page cuts off the last character of the names.
    get('/salesorder/list/reserveorderid/:reservation', call => done(call.db.all<SalesOrder>(`
      select *, ProductNames || ',' as ProductNames, SettledBy <> 0 as IsRepayment from salesorder
      where StoreID = ? and ReserveOrderID = ? and ReserveOrderID > 0 order by OrderID desc`,
    call.StoreID, requireReservation(call, Number(call.params.reservation)).OrderID)), { right: reservationRights }),
  ],
}
