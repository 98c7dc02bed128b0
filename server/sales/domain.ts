/*
 * Serves the routes for sales and sales returns, and adds those for lists, express and share
 * links. A new document gets its number first and is then saved under it, while an edit looks up
 * the stored document by the sent OrderID and Version before saving. Sales and returns share one
 * form and one reader, which is told the kind of document. The right beside a route decides who
 * can call it, and some handlers check a further right themselves.
 */
import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { SaleOrderProduct, SalesOrderInfo } from '#model/sales.ts'
import { availableStockSql } from '#server/goods/productSql.ts'
import { findNextNumber, assignNumber } from '#server/ledger/documentNumbers.ts'
import { checkMaySeeQuotes } from '#server/parties/customerQuotes.ts'
import { everyone, forbid, may } from '#server/requests/access.ts'
import { created, done, saved } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { int } from '#server/requests/fields.ts'
import { delWithBody, get, post, put, type Call } from '#server/requests/http.ts'
import { reservationRights } from '#server/reserve/deliveries.ts'
import { expressRoutes, expressTables } from '#server/sales/express.ts'
import { feeColumns, sentSale, type SaleRow } from '#server/sales/fields.ts'
import { saleLists } from '#server/sales/lists.ts'
import { findUnlinkedRefundLimits } from '#server/sales/unlinkedReturns.ts'
import { removeSale, removeSalesReturn, saveSale, saveSalesReturn } from '#server/sales/saveSale.ts'
import { shareRoutes, shareTables } from '#server/sales/shareLinks.ts'
import { requireOrder, sale, salesReturn, type DocumentKind } from '#server/trade/orders.ts'
import { saleReturnRules, findReturnable } from '#server/trade/returns.ts'

const feeTables = `
  create table if not exists salesotherincomeexpend (
    StoreID integer not null,
    SalesOrderID integer not null,
    ${feeColumns},
    primary key (StoreID, SalesOrderID)
  ) without rowid;`

const readSaleOrReturn = (call: Call, trade: DocumentKind) => {
  const { db, StoreID } = call
  // SettledBy is taken out of the order, so the reply shows only whether it is set, as IsRepayment
  // 1 or 0.
  const { SettledBy, ...order } = requireOrder<SaleRow>(call, trade, Number(call.params.order))
  // The left join keeps a line even if its product no longer exists; MinStock is then null. The
  // table name is put into the text because SQL parameters can't stand for names, and it comes
  // from the fixed kinds of document, not from the request.
  const lines = db.all<SaleOrderProduct>(`
    select line.*, MinStock, ${availableStockSql()} as TotalAmount
    from ${trade.lines} as line left join product using (StoreID, ProductID)
    where line.StoreID = ? and line.OrderID = ? order by OrderProductID`, StoreID, order.OrderID)
  // For a return this is false without a query, and for a sale without fees it is undefined. The
  // reply turns both into null.
  const fees = trade === sale && db.get<SalesOrderInfo['SalesOtherIncomeExpend']>(
    'select * from salesotherincomeexpend where StoreID = ? and SalesOrderID = ?',
    StoreID, order.OrderID,
  )
  return done<SalesOrderInfo>({
    SalesOrder: { ...order, IsRepayment: SettledBy ? 1 : 0 },
    SaleOrderProducts: lines,
    SalesOtherIncomeExpend: fees || null,
    Returnable: findReturnable(call, saleReturnRules, trade, order),
  })
}

const deletion = z.object({ SalesOrder: z.object({ OrderID: int, Version: int }) })

export const sales: Domain = {
  tables: feeTables + expressTables + shareTables,
  routes: [
    get('/salesorderid', call => done(findNextNumber(call, sale.Kind)), everyone),
    get('/salesorderinfo/:order', call => readSaleOrReturn(call, sale), { right: sale.read }),

    post('/salesorderinfo', sentSale, (call, sent) => {
      // People who may only handle reservations can save a sale if it delivers one.
      if (!sent.SalesOrder.ReserveOrderID && !may(call, Right.sell)) forbid()
      // The RequestID lets a form that is sent again keep the number of its first try, so the save
      // replaces that sale and doesn't add a second one. Whether the user may correct sales goes
      // along with it.
      const OrderID = assignNumber(call, sale.Kind, sent.RequestID, mayCorrect(call, Right.editSales))
      saveSale(call, OrderID, sent)
      return created(OrderID)
    }, { right: [Right.sell, ...reservationRights] }),

    put('/salesorderinfo', sentSale, (call, sent) => {
      // Only the express note changes the tracking number of a sale, so an edit keeps the stored one.
      const { OrderID, ExpressID } = requireOrder<SaleRow & { ExpressID: string }>(
        call, sale, sent.SalesOrder.OrderID, sent.SalesOrder.Version,
      )
      // The stored ExpressID is put in last, so it wins over the one in the form. The final
      // argument marks this save as an edit, which the route for new sales doesn't do.
      saveSale(call, OrderID, { ...sent, SalesOrder: { ...sent.SalesOrder, ExpressID } }, true)
      return saved()
    }, { right: Right.editSales }),

    delWithBody('/salesorder', deletion, (call, { SalesOrder: { OrderID, Version } }) => {
      removeSale(call, OrderID, Version)
      return done()
    }, { right: Right.deleteSales }),

    get('/salesreturnorderid', call => done(findNextNumber(call, salesReturn.Kind)), everyone),
    get('/salesreturnorderinfo/:order', call => readSaleOrReturn(call, salesReturn), { right: salesReturn.read }),

    post('/salesreturnorderinfo', sentSale, (call, sent) => {
      const OrderID = assignNumber(call, salesReturn.Kind, sent.RequestID, mayCorrect(call, Right.editSales))
      saveSalesReturn(call, OrderID, sent)
      return created(OrderID)
    }, { right: Right.takeSalesReturn }),

    post('/salesreturnorder/terms', z.object({ CustomerID: int, ProductIDs: z.array(int) }), (call, { CustomerID, ProductIDs }) => {
      // The check comes before the lookup, so the refund limits of a customer aren't worked out
      // for a user who may not see that customer's quotes.
      checkMaySeeQuotes(call, CustomerID)
      return done(findUnlinkedRefundLimits(call, CustomerID, ProductIDs))
    }, { right: [Right.takeSalesReturn, Right.editSales] }),

    put('/salesreturnorderinfo', sentSale, (call, sent) => {
      const { OrderID } = requireOrder(call, salesReturn, sent.SalesOrder.OrderID, sent.SalesOrder.Version)
      // This route is also open to users who have only seeSales. For them the last argument is
      // false, so saveSalesReturn knows that the right to edit is lacking.
      saveSalesReturn(call, OrderID, sent, may(call, Right.editSales))
      return saved()
    }, { right: [Right.editSales, Right.seeSales] }),

    delWithBody('/salesreturnorderdelete', deletion, (call, { SalesOrder: { OrderID, Version } }) => {
      // The sent Version goes along with the number, as it does for a sale, so the removal can
      // tell which state of the return the user has seen.
      removeSalesReturn(call, OrderID, Version)
      return done()
    }, { right: Right.deleteSales }),

    ...saleLists,
    ...expressRoutes,
    ...shareRoutes,
  ],
}
