import { popular } from './largeStore.ts'
import { typical, within, type Row } from './row.ts'

type Ask = (path: string, body?: string) => Promise<unknown>

const firstPage = (StartDate: string, EndDate: string) => ({ StartDate, EndDate, Page: 1, PageSize: 20 })

/** What each report asks for between two days; `isMonthly` where it never covers more than a month. */
const reports: readonly {
  what: string
  path: (start: string, end: string) => string
  body?: (start: string, end: string) => object
  isMonthly?: true
}[] = [
  { what: 'the home cards', path: () => '/stat/salesindex/0', isMonthly: true },
  { what: 'sales by day', path: (start, end) => `/stat/sales/${start}/${end}` },
  { what: 'sales by goods', path: (start, end) => `/stat/sales/product/${start}/${end}` },
  { what: 'the sales of a bestseller', path: (start, end) => `/stat/sales/product/flow/${popular}/${start}/${end}/100/1` },
  {
    what: 'the goods that sold best', path: () => '/stat/product/sales/orderbypage',
    body: (StartDate, EndDate) => ({ StartDate, EndDate, ProductTypeID: -1, Page: 1, PageSize: 6 }),
  },
  {
    what: 'the ranking of goods', path: start => `/stat/sales/product/rank/${start.slice(0, 6)}/${start.slice(0, 6)}/1`,
    isMonthly: true,
  },
  {
    what: 'the ranking of customers', path: start => `/stat/sales/customer/rank/${start.slice(0, 6)}/${start.slice(0, 6)}/1`,
    isMonthly: true,
  },
  { what: 'sales by salesperson', path: (start, end) => `/stat/user/sales/${start}/${end}` },
  { what: 'profit by customer', path: (start, end) => `/stat/profit/${start}/${end}` },
  { what: 'profit by goods', path: (start, end) => `/stat/profit/product/detail/${start}/${end}` },
  { what: 'income', path: (start, end) => `/stat/incomemonth/${start}/${end}` },
  { what: 'expense', path: (start, end) => `/stat/expenditure/${start}/${end}` },
  { what: 'the documents behind an income', path: () => '/stat/sales/incomedetail', body: firstPage },
  { what: 'profit by day', path: () => '/v1/stat/profit/customer/detail', body: firstPage },
  { what: 'the profit of a bestseller', path: (start, end) => `/stat/profit/product/flow/${popular}/${start}/${end}/100/1` },
  {
    what: 'the lines of a salesperson', path: () => '/saleorderproduct/detaillist/1',
    body: (Start, End) => ({ ID: 1, Start, End, Page: 1, PageSize: 20 }),
  },
  { what: 'purchases of members', path: (start, end) => `/customer/expend/stat/${start}/${end}/10/1` },
  { what: 'goods that were lost', path: () => '/scraporder/search/list', body: (Start, End) => ({ Start, End, OrderTypeID: 1 }) },
  { what: 'stock warnings', path: () => '/getstockwarninglist', body: () => ({ Status: 0, Page: 1, PageSize: 5 }), isMonthly: true },
]

const digits = (date: Date) => String(date.getFullYear() * 10_000 + (date.getMonth() + 1) * 100 + date.getDate())

/** Reports of last month, whole, and of two years. */
export const measureReports = async (ask: Ask): Promise<Row[]> => {
  const now = new Date()
  const [year, month] = [now.getFullYear(), now.getMonth()]
  const periods = [
    { name: 'a month', limit: 100, start: digits(new Date(year, month - 1, 1)), end: digits(new Date(year, month, 0)) },
    { name: 'two years', limit: 300, start: digits(new Date(year - 2, month, now.getDate() + 1)), end: digits(now) },
  ]
  const rows: Row[] = []
  for (const { what, path, body, isMonthly } of reports) {
    for (const { name, limit, start, end } of isMonthly ? periods.slice(0, 1) : periods) {
      rows.push(within(`${what}, ${name}`, await typical(5, () => ask(path(start, end), body && JSON.stringify(body(start, end)))), limit))
    }
  }
  return rows
}
