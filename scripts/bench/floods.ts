/** The store of an attacker: anybody can open one for free, and enter these data within minutes. */
export interface SmallStore {
  token: string
  ProductID: number
  /** The id of a product with 100,000 sale lines: 500 in each of 200 sales. */
  bestseller: number
  SettleAccountID: number
}

/** A request that strangers, or the owner of a free store, could send endlessly to slow down the server. */
interface Flood {
  title: string
  method: 'GET' | 'POST' | 'PUT'
  path: (store: SmallStore) => string
  body?: (store: SmallStore) => object
  /** The expected result in the reply. Requests that are refused immediately would measure nothing. */
  ret: number
}

/**
 * The requests that cost the server most: password hashes, replies that are stored in case a request is repeated, documents
 * with 500 lines, searches in a lot of data, and bodies of the largest size.
 */
export const floods: readonly Flood[] = [
  {
    title: 'strangers who register', method: 'POST', path: () => '/user/regsiter',
    body: () => ({ GUID: 'x', Mobile: '13900000009', Password: '0123456789ABCDEF'.repeat(2) }),
    ret: -1,
  },
  {
    title: 'strangers who guess codes', method: 'POST', path: () => '/verifycode/image/check',
    body: () => ({ Guid: 'x', ImageCode: 'x', Desc: 'x'.repeat(16_000), RequestID: `${Math.random()}` }),
    ret: 203,
  },
  {
    title: 'sales of 500 lines by another store', method: 'POST', path: ({ token }) => `/salesorderinfo/${token}`,
    ret: 201,
    body: ({ ProductID, SettleAccountID }) => ({
      SalesOrder: { TotalPriceFinal: 1, Pay: 1, SettleAccountID },
      SaleOrderProducts: Array(500).fill({ ProductID, Amount: 1, Price: 1 }),
    }),
  },
  {
    title: 'purchases that are dated back before 100,000 sold lines', method: 'POST', path: ({ token }) => `/purchaseorder/${token}`,
    ret: 201,
    body: ({ bestseller, SettleAccountID }) => {
      // Each purchase has a different price, by more than a cent for a piece. With less, the cost of the sold lines would stay the
      // same, and there would be nothing to measure.
      const paid = Math.round(Math.random() * 10_000_000)
      return {
        PurchaseOrder: { OrderDate: '2020-01-01', TotalPriceFinal: paid, Pay: paid, SettleAccountID },
        PurchaseOrderProducts: [{ ProductID: bestseller, Amount: 100_000, Price: paid / 100_000 }],
      }
    },
  },
  {
    title: 'pages of 5,000 of these lines', method: 'GET',
    path: ({ token, bestseller }) => `/stat/sales/product/flow/${bestseller}/20200101/20991231/5000/1/${token}`,
    ret: 200,
  },
  {
    title: 'customers by one label, named a thousand times', method: 'POST', path: ({ token }) => `/customer/search/list/${token}`,
    body: () => ({ Page: 1, PageSize: 20, LabelID: Array(1000).fill(1).join() }),
    ret: 200,
  },
  {
    title: 'purchases of a store that its supplier has named 200,000 times', method: 'POST',
    path: ({ token }) => `/purchaseordersbypagedate/0/${token}`,
    body: () => ({ Page: 1, PageSize: 20, IsArrival: -1 }),
    ret: 200,
  },
  {
    title: 'names that come with 490 kB', method: 'PUT', path: ({ token }) => `/user/usrename/${token}`,
    body: () => ({ UserName: '李四', Desc: 'x'.repeat(490_000) }),
    ret: 204,
  },
]
