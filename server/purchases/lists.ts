import { z } from 'zod'
import type { DebtPurchaseOrder } from '#model/purchase.ts'
import { Right } from '#model/rights.ts'
import { int, moment, paging } from '#server/fields.ts'
import { done, everyone, get, post } from '#server/http.ts'
import { pageOf, within } from '#server/paged.ts'
import { purchaseSource } from '#server/purchases/reserved.ts'
import { goodsHistory, orderList } from '#server/trade/lists.ts'
import { purchase, purchaseReturn } from '#server/trade/orders.ts'

const debtColumns = 'OrderID, OrderDate, SupplierID, SupplierName, TotalPriceFinal, Pay'

export const purchaseLists = [
  ...orderList({
    path: '/purchaseordersbypagedate/0',
    sumPath: '/PurchaseOrderDataSummarizingGet',
    trade: purchase,
    seeAll: Right.seeAllPurchases,
    source: purchaseSource,
    further: ({ IsArrival }) => IsArrival !== -1 && ['IsArrival = ?', IsArrival],
  }),
  ...orderList({ path: '/purchasereturnorderspagelist', sumPath: '/purchase/returnorder/datasum', trade: purchaseReturn, seeAll: Right.seeAllPurchases }),

  goodsHistory('/purchaseorderproductofdetailspagelist', purchase, Right.seeAllPurchases),
  goodsHistory('/purchasereturnorderproductofdetailspagelist', purchaseReturn, Right.seeAllPurchases),

  post('/purchaseorder/supplierdebt/orderlist', z.object({ ...paging, ID: int, Start: moment, End: moment }), (call, asked) => pageOf<DebtPurchaseOrder>(call, {
    columns: debtColumns,
    from: 'purchaseorder',
    where: [['StoreID = ? and SupplierID = ? and OpenAmount > 0 and SettledBy = 0', call.StoreID, asked.ID], within(asked.Start, asked.End)],
  }, asked), everyone),

  get('/purchaseorder/paymentorder/:payment', ({ db, StoreID, params }) =>
    done(db.all<DebtPurchaseOrder>(`select ${debtColumns} from purchaseorder where StoreID = ? and SettledBy = ? order by OrderID`, StoreID, Number(params.payment))), everyone),
]
