import { z } from 'zod'
import { isWalkIn, type CustomerOffer, type CustomerOfferLog, type QuotedProduct } from '#model/customer.ts'
import { foldForSearch } from '#model/textNormalization.ts'
import { Right } from '#model/rights.ts'
import { requireProductFieldsOfLine } from '#server/goods/goodsFields.ts'
import { toProduct, matchesSearchSql, listColumns, stockSql, categoryTreeIDsSql, type ProductRow } from '#server/goods/productSql.ts'
import { requireVisibleCustomer } from '#server/parties/customers.ts'
import { isCurrentQuoteSql, currentQuotesSql, type OfferRow } from '#server/parties/currentQuotes.ts'
import { everyone, may, operatorIDFilter } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { upsertRecord, mayCorrect, deleteRowsOfEarlierTry } from '#server/requests/submission.ts'
import { int, limitAndOffset, money, paging, stamp, text } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'
import { maxRows } from '#server/requests/limits.ts'

/**
 * The last price at which the customer bought each product, and when. The query begins with the customer's sales, since
 * those of a product can be many more.
 */
const lastBilledPricesSql = `
  select ProductID, Price as LastOrderPrice, instant(max(OrderDate)) as LastOrderDate
  from salesorder cross join saleorderproduct using (StoreID, OrderID)
  where salesorder.StoreID = ?1 and CustomerID = ?2 group by ProductID`

/** Pages may use any of these prices in place of the product's own, so each column has the quoted price. */
const quoteColumnsSql = 'offer.*, 0 as GroupID, offer.WholesalePrice as RetailPrice, offer.WholesalePrice as AgentPrice, 0 as KeyAccountPrice'

const findQuotes = ({ db, StoreID }: Call, CustomerID: number, limit = -1, offset = 0) => db.all<CustomerOffer>(`
  select ${quoteColumnsSql}, ProductName, Spec, ProductPic, UnitID,
    coalesce(LastOrderPrice, 0) as LastOrderPrice, coalesce(LastOrderDate, 0) as LastOrderDate
  from (${currentQuotesSql('TargetID = ?2')} order by OfferID desc limit ?3 offset ?4) as offer
    join product using (StoreID, ProductID) left join (${lastBilledPricesSql}) using (ProductID)
  order by OfferID desc`, StoreID, CustomerID, limit, offset)

/** People who may see the customer, or all sales, also see the prices quoted to this customer. */
export const checkMaySeeQuotes = (call: Call, CustomerID: number) => {
  if (!may(call, Right.seeAllSales)) requireVisibleCustomer(call, CustomerID)
}

const quoteFields = z.object({ ProductID: int, ProductName: text, TargetID: int, WholesalePrice: money, Desc: text })

const insertQuote = (call: Call, quote: Pick<OfferRow, 'ProductID' | 'TargetID' | 'WholesalePrice' | 'Desc'>) =>
  upsertRecord(call, 'customeroffer', { OfferID: 0 }, { ...quote, OperatorID: call.UserID, Created: stamp(call.now) })

const addQuote = (call: Call, { ProductName, ...quote }: z.infer<typeof quoteFields>) => {
  if (isWalkIn(quote.TargetID)) refuse('请选择客户')
  requireVisibleCustomer(call, quote.TargetID)
  requireProductFieldsOfLine(call, { ProductID: quote.ProductID, ProductName })
  return insertQuote(call, quote)
}

/**
 * If the form is sent again soon after a lost reply, its quotes replace those of the first try. Later on, the first quotes
 * stay as history, from which only the owner may delete.
 */
const addQuotes = (call: Call, offers: readonly z.infer<typeof quoteFields>[]): number[] => {
  if (mayCorrect(call)) deleteRowsOfEarlierTry(call, 'customeroffer')
  return offers.map(offer => addQuote(call, offer))
}

/** The inner query finds the products of one page and counts all that match. The rest is read only for the products of the page. */
const quotedGoodsSql = `
  select ${listColumns}, ${stockSql()} as Amount, RetailPrice as Price, coalesce((
    select WholesalePrice from customeroffer
    where customeroffer.StoreID = product.StoreID and TargetID = ?4 and customeroffer.ProductID = product.ProductID and ${isCurrentQuoteSql}
    order by OfferID desc limit 1
  ), 0) as Quoted, Matching
  from (
    select ProductID, count(*) over () as Matching from product
    where StoreID = ?1 and Status = 1 and ${matchesSearchSql('?2')} and (?3 = -1 or ProductTypeID in ${categoryTreeIDsSql('?3')})
    order by Initials, ProductID desc limit ?5 offset ?6
  ) join product using (ProductID)
  order by Initials, ProductID desc`

export const quoteRoutes = [
  get('/customer/offersgetbycustomerid/:customer', call => {
    const customer = Number(call.params.customer)
    checkMaySeeQuotes(call, customer)
    return done(findQuotes(call, customer))
  }, everyone),

  post('/customer/offersgetbycustomerid/:customer', z.object(paging), (call, body) => {
    const { limit, offset } = limitAndOffset(body)
    const customer = Number(call.params.customer)
    checkMaySeeQuotes(call, customer)
    const Amount = call.db.get<{ Goods: number }>(
      `select count(distinct ProductID) as Goods from customeroffer where StoreID = ? and TargetID = ? and ${isCurrentQuoteSql}`,
      call.StoreID, customer,
    )?.Goods
    return { ...done(findQuotes(call, customer, limit, offset)), Amount }
  }, everyone),

  post('/customer/offer', quoteFields, (call, offer) => offer.WholesalePrice > 0
    ? created(addQuotes(call, [offer])[0])
    : refuse('报价不能为0或负数'), everyone),

  // Selected products without a price aren't quoted. Lists show the latest quote first, so the last product is added first.
  post('/customer/customerofferpost', z.array(quoteFields), (call, offers) =>
    created(addQuotes(call, offers.filter(({ WholesalePrice }) => WholesalePrice > 0).toReversed()).length), everyone),

  // The phone's list may be outdated, so any id from the history stands for the whole quote.
  del('/customer/offer/:offer', ({ db, StoreID, params }) => {
    const removed = db.run(`
      delete from customeroffer where StoreID = ?1 and (TargetID, ProductID) = (
        select TargetID, ProductID from customeroffer where StoreID = ?1 and OfferID = ?2
      )`, StoreID, Number(params.offer))
    return removed ? done() : refuse('该记录不存在或已被删除')
  }, { only: 'owner' }),

  del('/customer/offerlog/:offer', ({ db, StoreID, params }) =>
    db.run('delete from customeroffer where StoreID = ? and OfferID = ?', StoreID, Number(params.offer))
      ? done()
      : refuse('该记录不存在或已被删除'), { only: 'owner' }),

  get('/customer/offerlogs/:customer/:goods', call => {
    const customer = Number(call.params.customer)
    checkMaySeeQuotes(call, customer)
    return done(call.db.all<CustomerOfferLog>(`
      select OfferID, customeroffer.Created, customeroffer.WholesalePrice, Desc, Name as CustomerName, ProductName
      from customeroffer join product using (StoreID, ProductID) join customer on CustomerID = TargetID
      where customeroffer.StoreID = ? and TargetID = ? and ProductID = ? and ${isCurrentQuoteSql}
      order by OfferID desc limit ${maxRows}`, call.StoreID, customer, Number(call.params.goods)))
  }, everyone),

  get('/customer/offer/products/:goods', call => done(call.db.all<CustomerOffer>(`
    select ${quoteColumnsSql}, Name, ProductName
    from (${currentQuotesSql('ProductID = ?2')}) as offer join product using (StoreID, ProductID) join customer on CustomerID = TargetID
    where ?3 = 0 or customer.OperatorID = ?3
    order by OfferID desc limit ${maxRows}`, call.StoreID, Number(call.params.goods), operatorIDFilter(call, Right.seeAllCustomers))), everyone),

  post('/product/offer/list/page', z.object({
    ...paging, CustomerID: int, ProductTypeID: int, ProductName: text, OnlyUntyped: z.boolean().optional(),
  }), (call, asked) => {
    checkMaySeeQuotes(call, asked.CustomerID)
    // The app sends category 0 for all products. In the query, -1 means all, and 0 means products without a category.
    const category = asked.OnlyUntyped ? 0 : asked.ProductTypeID || -1
    const { limit, offset } = limitAndOffset(asked)
    const rows = call.db.all<ProductRow & { Price: number, Quoted: number, Matching: number }>(
      quotedGoodsSql,
      call.StoreID, foldForSearch(asked.ProductName), category, asked.CustomerID, limit, offset,
    )
    return {
      ...done(rows.map(({ Price, Quoted, Matching: _, ...row }): QuotedProduct => ({ ...toProduct(row), Price, RetailPrice: Quoted }))),
      Amount: rows[0]?.Matching ?? 0,
    }
  }, { ...everyone, isSlowRead: true }),

  get('/storesetting/autoupoffer/:on', ({ db, StoreID, params }) => {
    db.update('store', { AutoUpCustomerOffer: params.on === '1' ? 1 : 0 }, { StoreID })
    return { ret: 204, Data: 1 }
  }, everyone),
]
