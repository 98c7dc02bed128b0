import type { DayFigure } from '#model/reply.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { done, refuse } from '#server/requests/replies.ts'
import { int, parseDateTime, dateRange } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import { maxRows } from '#server/requests/limits.ts'
import { purchase, purchaseReturn, sale, salesReturn, type DocumentKind } from '#server/trade/orders.ts'

/**
 * SQL for documents less their returns: rows of both, in which returns have negative amounts. All figures about sales and
 * purchases are sums over such rows, so the home screen, reports and profits always agree. Amounts are final ones, without
 * extra fees. The parameters are the store (?1) and the period (?2, ?3).
 */
const netRowsSql = (documentsSql: string, returnsSql: string, columns: readonly string[], figures: Readonly<Record<string, string>>) => {
  const rows = (from: string, IsReturn: 0 | 1) => `
    select ${IsReturn} as IsReturn, ${[
      ...columns,
      ...Object.entries(figures).map(([name, column]) => `${IsReturn ? '-' : ''}${column} as ${name}`),
    ].join()}
    from ${from} where StoreID = ?1 and OrderDate between ?2 and ?3`
  return `(${rows(documentsSql, 0)} union all ${rows(returnsSql, 1)})`
}

// With `cross join`, SQLite first finds the documents of the period, then their lines. Otherwise it would read all lines.
const joinLinesSql = ({ orders, lines }: DocumentKind) => `${orders} cross join ${lines} as line using (StoreID, OrderID)`

const order = ['OrderID', 'OrderDate', 'OperatorID']
const customer = ['CustomerID', 'CustomerName']
const supplier = ['SupplierID', 'SupplierName']
const goods = [
  'line.OrderProductID', 'line.ProductID', 'line.ProductName', 'line.ProductPic', 'line.BarCode', 'line.Spec', 'line.UnitID', 'line.Price',
]

const amounts = { Amount: 'Count', TotalPrice: 'TotalPrice', TotalPriceFinal: 'TotalPriceFinal' }
const lineAmounts = { Amount: 'line.Amount', TotalPrice: 'line.TotalPrice', TotalPriceFinal: 'line.TotalPriceFinal' }

export const soldOrders = netRowsSql(sale.orders, salesReturn.orders, [...order, ...customer], { ...amounts, Cost: 'Cost', Profit: 'Profit' })
export const soldLines = netRowsSql(
  joinLinesSql(sale),
  joinLinesSql(salesReturn),
  [...order, ...customer, ...goods],
  { ...lineAmounts, Cost: 'line.Cost', Profit: 'line.Profit' },
)
/** The lines of `soldLines` without their columns, to count them quickly. */
export const soldLineCount = netRowsSql(joinLinesSql(sale), joinLinesSql(salesReturn), ['OperatorID'], {})
export const boughtOrders = netRowsSql(purchase.orders, purchaseReturn.orders, [...order, ...supplier], amounts)
export const boughtLines = netRowsSql(joinLinesSql(purchase), joinLinesSql(purchaseReturn), [...order, ...supplier, ...goods], lineAmounts)

const soldGoods = `
  select product.ProductID, OrderID, CostDate as OrderDate, line.Amount, TotalPriceFinal, Cost
  from product cross join saleorderproduct as line using (StoreID, ProductID)
  where StoreID = ?1 and CostDate between ?2 and ?3`
const returnedGoods = `
  select ProductID, OrderID, OrderDate, line.Amount, line.TotalPriceFinal, line.Cost
  from salesreturnorder cross join salesreturnorderproduct as line using (StoreID, OrderID)
  where StoreID = ?1 and OrderDate between ?2 and ?3`

/**
 * Sales less returns by product. `figures` are sums of Amount, TotalPriceFinal and Cost. Years of sales are fast, since an
 * index alone has these columns by product and `CostDate`, which is the date of the sale.
 */
export const soldByProductSql = (figures: Readonly<Record<string, string>>) => {
  const sums = (lines: string, sign: '' | '-') => `
    select ProductID, ${Object.entries(figures).map(([name, figure]) => `${sign}${figure} as ${name}`).join()}
    from (${lines}) group by ProductID`
  return `(
    select ProductID, ${Object.keys(figures).map(name => `total(${name}) as ${name}`).join()}
    from (${sums(soldGoods, '')} union all ${sums(returnedGoods, '-')}) group by ProductID
  )`
}

/** Sales less returns by product and document. The index keeps the lines of a sale together, so nothing has to be sorted. */
export const soldByProductAndDocument = `(
  select 0 as IsReturn, ProductID, OrderID, CostDate as OrderDate, total(TotalPriceFinal) as TotalPriceFinal, total(Cost) as Cost
  from saleorderproduct where StoreID = ?1 and CostDate between ?2 and ?3 group by ProductID, CostDate, OrderID
  union all select 1, ProductID, OrderID, OrderDate, -total(TotalPriceFinal), -total(Cost)
  from (${returnedGoods}) group by ProductID, OrderID
)`

/**
 * Reports show a customer's latest name, whatever name the documents have. Walk-in customers have no record, so their name
 * comes from the documents.
 */
export const customerNameSql = (rows: string) =>
  `coalesce((select Name from customer where customer.CustomerID = ${rows}.CustomerID), max(CustomerName)) as CustomerName`

/** The document's day as a number, such as 20261231. */
export const dayNumberSql = `cast(replace(substr(OrderDate, 1, 10), '-', '') as integer)`

/**
 * Queries for the documents that contain a product. `found` lists their lines (?4 = product), for sales from an index alone.
 * `lines` has one query for sales or purchases and one for returns, which read a single line (?1 to ?3 = store, document,
 * line).
 */
const createProductDocumentQueries = (documentKind: DocumentKind, returnKind: DocumentKind, date = 'OrderDate') => {
  const found = ({ orders, lines }: DocumentKind, IsReturn: 0 | 1, date: string) => `
    select ${IsReturn} as IsReturn, ${date} as OrderDate, OrderID, OrderProductID
    from ${lines} as line ${date === 'OrderDate' ? `cross join ${orders} using (StoreID, OrderID)` : ''}
    where StoreID = ?1 and ProductID = ?4 and ${date} between ?2 and ?3`
  const line = ({ orders, lines, party }: DocumentKind, IsReturn: 0 | 1) => {
    const sign = IsReturn ? '-' : ''
    return `
      select ${dayNumberSql} as Date, OrderID, OrderProductID, ${party} as Name, Spec, ${sign}line.Amount as SalesCount, Price,
        ${sign}line.TotalPrice as TotalPrice, ${sign}line.TotalPriceFinal as TotalPriceFinal, ${IsReturn} as IsReturn, UnitID
      from ${lines} as line join ${orders} using (StoreID, OrderID) where StoreID = ?1 and OrderID = ?2 and OrderProductID = ?3`
  }
  return { found: `(${found(documentKind, 0, date)} union all ${found(returnKind, 1, 'OrderDate')})`, lines: [line(documentKind, 0), line(returnKind, 1)] } as const
}
export const soldFlow = createProductDocumentQueries(sale, salesReturn, 'CostDate')
export const boughtFlow = createProductDocumentQueries(purchase, purchaseReturn)

/** Rounded to cents, since a sum of fractions has tiny errors. */
export const moneySumSql = (column: string) => `round(total(${column}), 2)`

export const sumByDay = (rows: readonly DayFigure[]): DayFigure[] => [...Map.groupBy(rows, ({ Date }) => Date)]
  .map(([Date, figures]) => ({ Date, Price: cents(sumOf(figures, ({ Price }) => Price)) }))
  .sort((one, other) => one.Date - other.Date)

/** A list without pages: all rows, their number and their total. */
export const listReplyWithSum = <Row>(rows: readonly Row[], figure: (row: Row) => number) =>
  ({ ...done(rows), Amount: rows.length, Sum: cents(sumOf(rows, figure)) })

/** Parameters for the SQL in this file: the caller's store, and a period given by days (8 digits) or months (6 digits). */
export const parseStoreAndPeriod = ({ StoreID }: Call, start: string | undefined, end: string | undefined) => {
  const day = (sent: string | undefined) => parseDateTime(sent) ?? refuse('日期有误，请重新选择', -400)
  const { from, to } = dateRange(day(start), day(end))
  return [StoreID, from, to] as const
}

/** Refuses to send a long list as a whole: phones have to read it page by page, or for a shorter period. */
export const checkMaxRows = (rows: number) => rows > maxRows && refuse('单据太多，请缩短日期范围')

/** For lists whose URL contains the page and its size. */
export const parsePageFromPath = ({ params }: Call) => ({ Page: int.parse(params.page), PageSize: int.parse(params.size) })
