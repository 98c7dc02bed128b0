import { Right } from '#model/rights.ts'
import { may } from '#src/app/rights.ts'
import { ShowShare } from '#src/runtime/settings.ts'
import { txt } from '#src/utils/txt.ts'
import type { DocumentList } from './documentList.ts'
import { allClaims, unpaidClaims, paidClaims } from './lists/claims.ts'
import { expenses, incomes } from './lists/funds.ts'
import { payments, purchaseReturns, purchases, receipts, salesReturns } from './lists/orders.ts'
import { customerOrders, ownOrders, receivedOffers, sentOffers } from './lists/promotions.ts'
import { sales } from './lists/sales.ts'
import { stockChecks, losses } from './lists/stock.ts'

interface Family {
  text: string
  /** Without it, everyone may see these lists. */
  right?: number
  isHidden?: boolean
  lists: readonly [DocumentList, ...DocumentList[]]
}

/** The main tabs of the documents page, each with several lists. Other pages open a tab by its index here, so the order must not change. */
export const families: readonly [Family, ...Family[]] = [
  { text: txt('销售'), right: Right.seeSales, lists: [sales, salesReturns, receipts] },
  { text: txt('采购'), right: Right.seePurchases, lists: [purchases, purchaseReturns, payments] },
  { text: txt('资金'), right: Right.seeFunds, lists: [incomes, expenses] },
  { text: txt('盘点'), right: Right.seeStockChecks, lists: [stockChecks, losses] },
  { text: txt('推广'), isHidden: !ShowShare, lists: [receivedOffers, sentOffers] },
  { text: txt('下单'), lists: [ownOrders, customerOrders] },
  { text: txt('报销'), lists: [allClaims, unpaidClaims, paidClaims] },
]

export const maySeeFamily = ({ right, isHidden }: Family) => !isHidden && (right === undefined || may(right))
