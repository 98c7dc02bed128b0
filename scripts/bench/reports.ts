import { popularProductID } from './largeStore.ts'
import { measureMedianTime, createTimeRow, type Row } from './row.ts'

type CallServer = (path: string, body?: string) => Promise<unknown>

const createFirstPageQuery = (StartDate: string, EndDate: string) => ({ StartDate, EndDate, Page: 1, PageSize: 20 })

/** The requests of all reports for a period. Reports with `isMonthly` never cover more than a month. */
const reports: readonly {
  title: string
  path: (start: string, end: string) => string
  body?: (start: string, end: string) => object
  isMonthly?: true
}[] = [
  { title: 'the home cards', path: () => '/stat/salesindex/0', isMonthly: true },
  { title: 'sales by day', path: (start, end) => `/stat/sales/${start}/${end}` },
  { title: 'sales by goods', path: (start, end) => `/stat/sales/product/${start}/${end}` },
  { title: 'the sales of a bestseller', path: (start, end) => `/stat/sales/product/flow/${popularProductID}/${start}/${end}/100/1` },
  {
    title: 'the goods that sold best', path: () => '/stat/product/sales/orderbypage',
    body: (StartDate, EndDate) => ({ StartDate, EndDate, ProductTypeID: -1, Page: 1, PageSize: 6 }),
  },
  {
    title: 'the ranking of goods', path: start => `/stat/sales/product/rank/${start.slice(0, 6)}/${start.slice(0, 6)}/1`,
    isMonthly: true,
  },
  {
    title: 'the ranking of customers', path: start => `/stat/sales/customer/rank/${start.slice(0, 6)}/${start.slice(0, 6)}/1`,
    isMonthly: true,
  },
  { title: 'sales by salesperson', path: (start, end) => `/stat/user/sales/${start}/${end}` },
  { title: 'profit by customer', path: (start, end) => `/stat/profit/${start}/${end}` },
  { title: 'profit by goods', path: (start, end) => `/stat/profit/product/detail/${start}/${end}` },
  { title: 'income', path: (start, end) => `/stat/incomemonth/${start}/${end}` },
  { title: 'expense', path: (start, end) => `/stat/expenditure/${start}/${end}` },
  { title: 'the documents behind an income', path: () => '/stat/sales/incomedetail', body: createFirstPageQuery },
  { title: 'profit by day', path: () => '/v1/stat/profit/customer/detail', body: createFirstPageQuery },
  { title: 'the profit of a bestseller', path: (start, end) => `/stat/profit/product/flow/${popularProductID}/${start}/${end}/100/1` },
  {
    title: 'the lines of a salesperson', path: () => '/saleorderproduct/detaillist/1',
    body: (Start, End) => ({ ID: 1, Start, End, Page: 1, PageSize: 20 }),
  },
  { title: 'purchases of members', path: (start, end) => `/customer/expend/stat/${start}/${end}/10/1` },
  { title: 'goods that were lost', path: () => '/scraporder/search/list', body: (Start, End) => ({ Start, End, OrderTypeID: 1 }) },
  { title: 'stock warnings', path: () => '/getstockwarninglist', body: () => ({ Status: 0, Page: 1, PageSize: 5 }), isMonthly: true },
]

const formatCompactDay = (date: Date) => String(date.getFullYear() * 10_000 + (date.getMonth() + 1) * 100 + date.getDate())

/** Measures the reports for all of last month, and for two years. */
export const measureReports = async (callServer: CallServer): Promise<Row[]> => {
  const now = new Date()
  const [year, month] = [now.getFullYear(), now.getMonth()]
  const periods = [
    { name: 'a month', limit: 100, start: formatCompactDay(new Date(year, month - 1, 1)), end: formatCompactDay(new Date(year, month, 0)) },
    { name: 'two years', limit: 300, start: formatCompactDay(new Date(year - 2, month, now.getDate() + 1)), end: formatCompactDay(now) },
  ]
  const rows: Row[] = []
  for (const { title, path, body, isMonthly } of reports) {
    for (const { name, limit, start, end } of isMonthly ? periods.slice(0, 1) : periods) {
      rows.push(createTimeRow(`${title}, ${name}`, await measureMedianTime(5, () => callServer(path(start, end), body && JSON.stringify(body(start, end)))), limit))
    }
  }
  return rows
}
