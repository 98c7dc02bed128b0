import { expect, test } from 'vitest'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, readBalances, customer, supplier, goods, service, cash, bank } = await startFilledTestStore()

const sale = (fields: object, lines = [createLine(goods, 3, 10), createLine(service, 1, 20)]) => ({
  SalesOrder: { CustomerID: customer, TotalPrice: 50, TotalPriceFinal: 50, SettleAccountID: cash, ...fields },
  SaleOrderProducts: lines,
})

const purchase = (fields: object, lines = [createLine(goods, 4, 5)]) => ({
  PurchaseOrder: { SupplierID: supplier, TotalPrice: 20, TotalPriceFinal: 20, SettleAccountID: cash, ...fields },
  PurchaseOrderProducts: lines,
})

type Balances = Partial<Record<'stock' | 'customer' | 'supplier' | 'cash' | 'bank' | 'card' | 'points', number>>

const bySales = (OrderID: unknown) => ['/salesorder', { SalesOrder: { OrderID } }] as const
const byReturn = (OrderID: unknown) => ['/salesreturnorderdelete', { SalesOrder: { OrderID } }] as const
const byPurchase = (path: string) => (OrderID: unknown) => [path, { PurchaseOrder: { OrderID } }] as const
const byNumber = (path: string) => (OrderID: unknown) => [`${path}/${OrderID}`, undefined] as const

const cases: [name: string, path: string, body: object, moved: Balances, deletion: (OrderID: unknown) => readonly [string, object?]][] = [
  ['a paid sale', '/salesorderinfo', sale({ Pay: 50 }), { stock: -3, cash: 50 }, bySales],
  ['a sale on credit with fees', '/salesorderinfo', sale({ Pay: 10.1, SalesOtherIncome: 5, SalesOtherExpend: 2 }),
    { stock: -3, cash: 10.1, customer: 44.9 }, bySales],
  ['a fully paid sale with an expense for the store', '/salesorderinfo', sale({ Pay: 50, SalesOtherExpend: 8 }), { stock: -3, cash: 50 }, bySales],
  ['a sale paid in part by card and points', '/salesorderinfo', sale({ CardPay: 30, PointPay: 100, PointTransPrice: 10, Point: 4 }),
    { stock: -3, customer: 10, card: -30, points: -96 }, bySales],
  ['a sale for which the phone sends too many earned points', '/salesorderinfo', sale({ Pay: 50, Point: 5_000_000 }),
    { stock: -3, cash: 50, points: 50 }, bySales],
  ['a sale to a walk-in customer', '/salesorderinfo', sale({ CustomerID: 1, Pay: 50, Point: 9 }), { stock: -3, cash: 50 }, bySales],
  ['a sales return', '/salesreturnorderinfo', sale({ Pay: 20, Point: -5 }), { stock: 3, cash: -20, customer: -30, points: -5 }, byReturn],
  ['a return of products that were paid by card and points', '/salesreturnorderinfo', sale({ CardPay: 40, PointPay: 20, PointTransPrice: 10 }),
    { stock: 3, card: 40, points: 20 }, byReturn],
  ['a receipt', '/collectionorder', { CustomerID: customer, Pay: 30, SettleAccountID: bank },
    { bank: 30, customer: -30 }, byNumber('/collectionorder')],
  ['a purchase on credit', '/purchaseorder', purchase({ Pay: 5 }), { stock: 4, cash: -5, supplier: 15 }, byPurchase('/purchaseorder')],
  ['a purchase that hasn\'t arrived', '/purchaseorder', purchase({ Pay: 5, IsArrival: 0 }), { cash: -5, supplier: 15 }, byPurchase('/purchaseorder')],
  ['a purchase from the walk-in supplier', '/purchaseorder', purchase({ SupplierID: 0, Pay: 5 }), { stock: 4, cash: -5 }, byPurchase('/purchaseorder')],
  ['a purchase return', '/purchasereturnorder', purchase({ Pay: 8 }),
    { stock: -4, cash: 8, supplier: -12 }, byPurchase('/purchasereturnorder')],
  ['a payment', '/paymentorder', { SupplierID: supplier, Pay: 12.5, SettleAccountID: bank },
    { bank: -12.5, supplier: -12.5 }, byNumber('/paymentorder')],
  ['a document of other income', '/otherincome', { Counterparty: 1, CounterpartyID: customer, Pay: 7, SettleAccountID: cash },
    { cash: 7 }, byNumber('/otherincome')],
  ['a document of other expenses', '/otherexpenditure', { Pay: 7, SettleAccountID: cash }, { cash: -7 }, byNumber('/otherexpenditure')],
  ['a reservation', '/sales/reserveorder/v2', {
    ReserveOrder: { CustomerID: customer, EarnestMoney: 15, SettleAccountID: cash }, ReserveOrderProducts: [createLine(goods, 500, 10)],
  }, { cash: 15 }, byNumber('/sales/reserveorder')],
]

test.each(cases)('%s changes exactly the expected balances, and deleting it restores them', async (_name, path, body, moved, deletion) => {
  const before = readBalances()
  const saved = await api('POST', path, body)
  expect(saved).toMatchObject({ ret: 201 })
  expect(readBalances()).toEqual(Object.fromEntries(
    Object.entries(before).map(([account, amount]) => [account, amount + (moved[account as keyof Balances] ?? 0)]),
  ))
  expect(await api('DELETE', ...deletion(saved.Data))).toMatchObject({ ret: 200 })
  expect(readBalances()).toEqual(before)
})
