/** A free account with a store and one goods of its own. */
export interface SmallStore {
  token: string
  ProductID: number
  SettleAccountID: number
}

/** What callers may send without end. */
interface Flood {
  what: string
  method: 'POST' | 'PUT'
  path: (store: SmallStore) => string
  body: (store: SmallStore) => object
  /** What the server answers: a flood that it refuses at once would measure nothing. */
  ret: number
}

/** What costs the server most of all: hashes, remembered answers, documents of 500 lines, and bodies as large as they may be. */
export const floods: readonly Flood[] = [
  { what: 'strangers who register', method: 'POST', path: () => '/user/regsiter', body: () => ({ GUID: 'x', Mobile: '13900000009', Password: '0123456789ABCDEF'.repeat(2) }), ret: -1 },
  { what: 'strangers who guess codes', method: 'POST', path: () => '/verifycode/image/check', body: () => ({ Guid: 'x', ImageCode: 'x', Desc: 'x'.repeat(16_000), RequestID: `${Math.random()}` }), ret: 203 },
  {
    what: 'sales of 500 lines by another store', method: 'POST', path: ({ token }) => `/salesorderinfo/${token}`, ret: 201,
    body: ({ ProductID, SettleAccountID }) => ({ SalesOrder: { TotalPriceFinal: 1, Pay: 1, SettleAccountID }, SaleOrderProducts: Array(500).fill({ ProductID, Amount: 1, Price: 1 }) }),
  },
  { what: 'names that come with 490 kB', method: 'PUT', path: ({ token }) => `/user/usrename/${token}`, body: () => ({ UserName: '李四', Desc: 'x'.repeat(490_000) }), ret: 204 },
]
