import type { CustomerOffer } from '#model/customer.ts'

export type OfferRow = Pick<
  CustomerOffer,
  'OfferID' | 'StoreID' | 'ProductID' | 'TargetID' | 'WholesalePrice' | 'Desc' | 'OperatorID' | 'Created'
>

/** A quote counts until its customer is billed the list price. */
export const isCurrentQuoteSql = `EndedBy = ''`

/**
 * Only the history of quotes is kept: what a customer was quoted for goods is the newest entry,
 * and carries that entry's number.
 */
export const currentQuotesSql = (condition: string) => `
  select max(OfferID) as OfferID, StoreID, ProductID, TargetID, WholesalePrice, Desc, OperatorID, Created
  from customeroffer where StoreID = ?1 and ${isCurrentQuoteSql} and ${condition} group by TargetID, ProductID`
