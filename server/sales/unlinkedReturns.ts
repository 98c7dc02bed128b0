import { isWalkIn } from '#model/customer.ts'
import { findExcessWithoutSale, type TermsWithoutSale } from '#model/returns.ts'
import { Right } from '#model/rights.ts'
import { may } from '#server/requests/access.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'
import type { SaleRow } from '#server/sales/fields.ts'
import type { SentLine } from '#server/trade/lines.ts'

/**
 * The highest price that the customer may have paid for a product: on the price list, or in a quote. Quotes by the caller
 * don't count, since callers could raise the limit with them.
 */
const highestPriceSql = `
  select ProductID, IsZeroStock, max(RetailPrice, WholesalePrice, AgentPrice, coalesce((
    select max(WholesalePrice) from customeroffer
    where customeroffer.StoreID = product.StoreID and TargetID = ?3 and customeroffer.ProductID = product.ProductID and OperatorID <> ?4
  ), 0)) as Price
  from product where StoreID = ?1 and ProductID = ?2`

/** Finds a sale of the product that was paid in part by card or points, and of which not all pieces were returned. */
const cardSaleSql = `
  select 1 from salesorder as sale cross join saleorderproduct as sold using (StoreID, OrderID)
  where StoreID = ?1 and CustomerID = ?3 and CardPay + PointTransPrice > 0 and ProductID = ?2
  group by OrderID having round(sum(Amount) - coalesce((
    select sum(back.Amount) from salesreturnorder as giving join salesreturnorderproduct as back using (StoreID, OrderID)
    where giving.StoreID = ?1 and giving.SalesOrderID = sale.OrderID and giving.SalesOrderID > 0 and back.ProductID = ?2
  ), 0), 4) > 0`

/** The limits for returning products without naming their sale. */
export const findUnlinkedRefundLimits = ({ db, StoreID, UserID }: Call, CustomerID: number, productIDs: readonly number[]) =>
  [...new Set(productIDs)].flatMap((ProductID): TermsWithoutSale[] => {
    const priced = db.get<Omit<TermsWithoutSale, 'ByCard'>>(highestPriceSql, StoreID, ProductID, CustomerID, UserID)
    if (!priced) return []
    const isByCard = !isWalkIn(CustomerID) && db.get(cardSaleSql, StoreID, ProductID, CustomerID) !== undefined
    return [{ ...priced, ByCard: isByCard ? 1 : 0 }]
  })

type Returned = Pick<SaleRow, 'CustomerID' | 'TotalPriceFinal' | 'Pay' | 'CardPay' | 'PointTransPrice' | 'Point'>

/** Callers without the right to spend the store's money can't refund more for a product than the customer may have paid. */
export const checkUnlinkedRefund = (
  call: Call,
  order: Returned,
  before: Returned | undefined,
  lines: readonly SentLine[],
  linesBefore: readonly SentLine[],
) => {
  if (may(call, Right.otherExpense)) return
  const terms = findUnlinkedRefundLimits(call, order.CustomerID, [...lines, ...linesBefore].map(({ ProductID }) => ProductID))
  const excess = findExcessWithoutSale(terms, { ...order, Lines: lines }, before && { ...before, Lines: linesBefore })
  if (excess) refuse(excess)
}
