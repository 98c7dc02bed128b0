import { z } from 'zod'
import { foldForSearch } from '#model/textNormalization.ts'
import type { ProductPage, ProductPriceRow } from '#model/goods.ts'
import type { Flag } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { StockWarningRow } from '#model/stat.ts'
import { findVersionAndChangedProductIDs } from '#server/goods/changes.ts'
import { toProduct, hasBarCodeSql, matchesSearchSql, availableStockSql, listColumns, stockSql, categoryTreeIDsSql, valueInTransitSql, type ProductRow } from '#server/goods/productSql.ts'
import { everyone, may } from '#server/requests/access.ts'
import { done, refuse } from '#server/requests/replies.ts'
import { flag, ids, int, limitAndOffset, num, paging, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { pageReply } from '#server/requests/listQuery.ts'

const categoryInitialsSql = '(select Initials from producttype where producttype.ProductTypeID = product.ProductTypeID)'

/**
 * SQL for the sort orders, by the number that the app sends as `OrderBy`. For 5 and others that aren't listed here, the
 * newest products come first.
 */
const sortOrders: Record<number, string> = {
  1: 'Amount desc',
  2: 'Amount',
  3: 'Initials desc, ProductName desc',
  4: 'Initials, ProductName',
  8: `${categoryInitialsSql}, Initials`,
  9: `${categoryInitialsSql} desc, Initials`,
  // Sorts whole numbers by value: 9 before 10.
  13: 'cast(ProductNumber as integer), ProductNumber',
  14: 'cast(ProductNumber as integer) desc, ProductNumber desc',
}

const matchesRequestSql = `${matchesSearchSql('?2')}
    and (?3 = -1 or ProductTypeID in ${categoryTreeIDsSql('?3')})
    and (?4 = -1 or Status = 1)`

/** `Zero` (?6) hides products without stock tracking (1), products with no stock left (2), or both (3). */
const matchingGoodsSql = (emptyStockComparison: string, stockIn: typeof stockSql, conditionSql: string) => `
  select ${listColumns}, ${stockIn('?5 in (0, PlaceID)')} as Amount
  from product
  where StoreID = ?1 and ${conditionSql} and ${matchesRequestSql}
    and not (?6 & 1 and IsZeroStock = 1)
    and not (?6 & 2 and IsZeroStock = 0 and Amount ${emptyStockComparison})`

const query = z.object({
  ...paging, WarehouseID: int, Name: text, OrderBy: int, Zero: int, ProductTypeID: int, ProductStatus: text, ProductIDs: ids, Free: flag,
  RowsOnly: flag, After: int,
})

/** Only the owner and managers see the value of the stock. */
const visibleStockValue = (call: Call, TotalCost: number) => may(call) ? TotalCost : 0

type GoodsRequest = z.infer<typeof query>

/**
 * One page of the matching products, with totals over all of them for lists that show totals. `moreColumnsSql` adds columns.
 * In it, `listed` is the row of the product.
 */
const goodsPageReply = (
  call: Call,
  asked: GoodsRequest,
  emptyStockComparison: '= 0' | '<= 0',
  moreColumnsSql = '',
  productIDs = asked.ProductIDs.length ? asked.ProductIDs : undefined,
) => {
  const { db, StoreID } = call
  const { WarehouseID, Name, OrderBy, Zero, ProductTypeID, ProductStatus, Free, RowsOnly, After } = asked
  const [conditionSql, conditionValue] = productIDs
    ? ['ProductID in (select value from json_each(?7))', JSON.stringify(productIDs)]
    : ['ProductID < iif(?7, ?7, 9e18)', After]
  const wanted = foldForSearch(Name)
  const values = [StoreID, wanted, ProductTypeID, ProductStatus === '-1' ? -1 : 1, WarehouseID, Zero, conditionValue]
  const goods = matchingGoodsSql(emptyStockComparison, Free ? availableStockSql : stockSql, conditionSql)
  const { limit, offset } = limitAndOffset(asked)
  // A product whose number is exactly the searched text comes first.
  const order = [wanted && 'lower(ProductNumber) = ?2 desc', sortOrders[OrderBy], 'ProductID desc'].filter(Boolean).join()
  const Products = db.all<ProductRow>(`
    select * ${moreColumnsSql} from (${goods} order by ${order} limit ?8 offset ?9) as listed`, ...values, limit, offset).map(toProduct)
  if (RowsOnly) return { ret: 200, Data: { Products } satisfies ProductPage }

  const { Rows = 0, TotalCost = 0, StockAmount = 0 } = db.get<{ Rows: number, TotalCost: number, StockAmount: number }>(`
    select count(*) as Rows,
      round(total(Amount * UnitCost) + ${valueInTransitSql(`?5 = 0 and ${conditionSql} and ${matchesRequestSql}`)}, 4) as TotalCost,
      round(total(Amount), 4) as StockAmount
    from (${goods})`, ...values) ?? {}
  const Data: ProductPage = { Products, Stat: { TotalCost: visibleStockValue(call, TotalCost), StockAmount } }
  return { ret: 200, Data, Amount: Rows }
}

/** Products with more stock than `MaxStock` or less than `MinStock`. 0 = no such limit. */
const stockWarningsSql = `
  select ProductID, ProductName, Spec, ProductPic, ${stockSql()} as Amount, MinStock, MaxStock
  from product
  where StoreID = ?1 and Status = 1 and IsZeroStock = 0
    and ((?2 <> 2 and MaxStock > 0 and Amount > MaxStock) or (?2 <> 1 and MinStock > 0 and Amount < MinStock))`

/**
 * The time of the product's last stock check in warehouse ?5 (0 = any), in Unix seconds. 0 = never checked. With `limit -1`,
 * SQLite reads the stock checks once, not again for each product.
 */
const lastStockCheckTimeSql = (goods: string) => `coalesce((
  select instant(max(OrderDate)) from productcheckstockdetail as counted cross join (
    select OrderID, OrderDate from productcheckstock where StoreID = ?1 and ?5 in (0, WarehouseID) limit -1
  ) using (OrderID)
  where counted.StoreID = ${goods}.StoreID and counted.ProductID = ${goods}.ProductID
), 0)`

/** The price paid last for a product without a purchase price of its own, otherwise 0. The next purchase begins with this price. */
const lastPurchasePriceSql = (goods: string) => `iif(PurchaseCost, 0, coalesce((
  select Price from purchaseorderproduct as bought indexed by purchaseorderproductProduct cross join posting using (StoreID, OrderID)
  where bought.StoreID = ${goods}.StoreID and bought.ProductID = ${goods}.ProductID and Price > 0 and Kind = 'JHD'
  order by OrderDate desc, OrderID desc limit 1
), 0))`

const warehouseGoodsReply = (call: Call, asked: GoodsRequest, productIDs?: number[]) =>
  goodsPageReply(call, asked, '<= 0', `, ${lastStockCheckTimeSql('listed')} as CheckInventoryDate, ${lastPurchasePriceSql('listed')} as LastPaid`, productIDs)

const pricedLineFields = z.array(z.object({ ProductID: int, Price: num }))

/** Whether a product is sold for 0 or below its purchase price. */
const hasLineBelowCost = ({ db, StoreID }: Call, lines: z.infer<typeof pricedLineFields>) => lines.some(({ ProductID, Price }) =>
  db.get(
    'select 1 from product where StoreID = ?1 and ProductID = ?2 and IsZeroStock <> 1 and (PurchaseCost > ?3 or ?3 = 0)',
    StoreID, ProductID, Price,
  ))

/** Indexes of the lines whose price is below the product's unit cost or purchase price. */
const findLineIndexesBelowCost = ({ db, StoreID }: Call, lines: z.infer<typeof pricedLineFields>) =>
  lines.flatMap(({ ProductID, Price }, index) =>
    db.get(
      'select 1 from product where StoreID = ? and ProductID = ? and max(round(UnitCost, 4), iif(IsZeroStock = 1, 0, PurchaseCost)) > ?',
      StoreID, ProductID, Price,
    ) ? index : [])

export const goodsLists = [
  post('/product/list/page/v2', query, (call, body) => {
    // `Zero` 2 hides products with no stock left. The list that sends no `ProductStatus` sends 1 for this.
    const Zero = body.ProductStatus === '' && body.Zero === 1 ? 2 : body.Zero
    return goodsPageReply(call, { ...body, Zero }, '= 0')
  }, everyone),

  post('/product/warehouse/list/page', query.extend({ Since: int.optional() }), (call, { Since, ...asked }) => {
    const changes = Since === undefined ? undefined : findVersionAndChangedProductIDs(call, Since, asked.PageSize)
    const { Data, ...reply } = warehouseGoodsReply(call, asked, changes?.Changed)
    return { ...reply, Data: { ...Data, ...changes } }
  }, everyone),

  /**
   * Further pages of the list above, for phones that keep reading all products in the background. `isSlowRead` keeps this
   * from holding up requests at the counter.
   */
  post('/product/warehouse/list/rest', query, (call, asked) => warehouseGoodsReply(call, asked), { ...everyone, isSlowRead: true }),

  get('/products', ({ db, StoreID }) => done(db.all<ProductRow>(
    `select ${listColumns}, ${stockSql()} as Amount from product where StoreID = ? order by ProductID desc`,
    StoreID,
  ).map(toProduct)), { ...everyone, isSlowRead: true }),

  post('/ProductDataSummarizingGet', z.object({ Name: text }), (call, { Name }) => {
    const { TotalCost = 0 } = call.db.get<{ TotalCost: number }>(`
      select round(total(UnitCost * ${stockSql()}) + ${valueInTransitSql(`Status = 1 and ${matchesSearchSql('?2')}`)}, 4) as TotalCost
      from product where StoreID = ?1 and Status = 1 and ${matchesSearchSql('?2')}`, call.StoreID, foldForSearch(Name)) ?? {}
    return done({ TotalCost: visibleStockValue(call, TotalCost) })
  }, everyone),

  post('/productbybarcode', text, (call, code) => {
    const row = call.db.get<ProductRow>(`
      select ${listColumns}, ${availableStockSql()} as Amount, ${lastPurchasePriceSql('product')} as LastPaid from product where StoreID = ?1 and ${hasBarCodeSql('?2')}
      order by BarCode = ?2 desc, Status desc`, call.StoreID, code.trim())
    return row ? done(toProduct(row)) : refuse('没有找到该条码的货品', 404)
  }, everyone),

  post('/ProductPrice', ids, ({ db, StoreID }, wanted) => {
    const rows = db.all<ProductRow>(`
      select ${listColumns}, ${availableStockSql()} as Amount from product
      where StoreID = ? and ProductID in (select value from json_each(?))`, StoreID, JSON.stringify(wanted))
    return done(rows.map((row): ProductPriceRow => ({ ...toProduct(row), Desc: row.Description })))
  }, everyone),

  /**
   * Before it saves a sale or a reservation, the app asks whether a price is below cost. The reply doesn't contain the
   * costs, since not all sellers may see them.
   */
  post('/product/belowcost', pricedLineFields, (call, lines) => done<Flag>(hasLineBelowCost(call, lines) ? 1 : 0), { right: Right.sell }),
  post('/product/belowcost/reserved', pricedLineFields, (call, lines) => done(findLineIndexesBelowCost(call, lines)), { right: Right.reserve }),

  post('/getstockwarninglist', z.object({ ...paging, Status: int }), (call, asked) =>
    pageReply<StockWarningRow>(call, { from: `(${stockWarningsSql})`, values: [call.StoreID, asked.Status], order: 'ProductID' }, asked), everyone),
]
