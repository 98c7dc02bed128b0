import type { CustomerOffer } from '#model/customer.ts'

export type OfferRow = Pick<
  CustomerOffer,
  'OfferID' | 'StoreID' | 'ProductID' | 'TargetID' | 'WholesalePrice' | 'Desc' | 'OperatorID' | 'Created'
>

/** A quote ends when the customer is billed the list price. */
export const isCurrentQuoteSql = `EndedBy = ''`

/** The table keeps the history of quotes. The current quote of a customer for a product is the latest row. */
export const currentQuotesSql = (condition: string) => `
  select max(OfferID) as OfferID, StoreID, ProductID, TargetID, WholesalePrice, Desc, OperatorID, Created
  from customeroffer where StoreID = ?1 and ${isCurrentQuoteSql} and ${condition} group by TargetID, ProductID`
