import { z } from 'zod'
import type { DebtPurchaseOrder } from '#model/purchase.ts'
import { Right } from '#model/rights.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import { createPurchaseListSource } from '#server/purchases/pendingPurchases.ts'
import { done } from '#server/requests/replies.ts'
import { int, dateTime, paging } from '#server/requests/fields.ts'
import { get, post } from '#server/requests/http.ts'
import { pageReply, betweenDates } from '#server/requests/listQuery.ts'
import { createGoodsHistoryRoute, createOrderListRoutes } from '#server/trade/orderLists.ts'
import { purchase, purchaseReturn } from '#server/trade/orders.ts'

const totalWithFeesSql = 'TotalPriceFinal + SalesOtherIncome'

/** The columns for purchases that a payment can settle or has settled. `Pay` also contains what returns took off the debt. */
const debtColumns = `OrderID, OrderDate, SupplierID, SupplierName,
  round(${totalWithFeesSql}, 2) as TotalPriceFinal, round(${totalWithFeesSql} - OpenAmount, 2) as Pay`

export const purchaseLists = [
  ...createOrderListRoutes({
    path: '/purchaseordersbypagedate/0',
    sumPath: '/PurchaseOrderDataSummarizingGet',
    trade: purchase,
    right: Right.seePurchases,
    source: createPurchaseListSource,
    sum: totalWithFeesSql,
    extraCondition: ({ IsArrival }) => IsArrival !== -1 && ['IsArrival = ?', IsArrival],
  }),
  ...createOrderListRoutes({
    path: '/purchasereturnorderspagelist',
    sumPath: '/purchase/returnorder/datasum',
    trade: purchaseReturn,
    right: Right.seePurchases,
  }),

  createGoodsHistoryRoute('/purchaseorderproductofdetailspagelist', purchase),
  createGoodsHistoryRoute('/purchasereturnorderproductofdetailspagelist', purchaseReturn),

  post('/purchaseorder/supplierdebt/orderlist', z.object({ ...paging, ID: int, Start: dateTime, End: dateTime }), (call, asked) => ({
    ...pageReply<DebtPurchaseOrder>(call, {
      columns: debtColumns,
      from: 'purchaseorder',
      where: [
        ['StoreID = ? and SupplierID = ? and OpenAmount > 0 and SettledBy = 0', call.StoreID, asked.ID],
        betweenDates(asked.Start, asked.End),
      ],
    }, asked),
    // What the store owes the supplier in total. It is less than the unpaid purchases if the store has credit.
    Sum: balanceOf(call, 'supplier', asked.ID),
  }), { right: [Right.pay, Right.seePurchases] }),

  get('/purchaseorder/paymentorder/:payment', ({ db, StoreID, params }) => done(db.all<DebtPurchaseOrder>(
    `select ${debtColumns} from purchaseorder where StoreID = ? and SettledBy = ? and SettledBy > 0 order by OrderID`,
    StoreID, Number(params.payment),
  )), { right: [Right.seePurchases, Right.pay] }),
]
