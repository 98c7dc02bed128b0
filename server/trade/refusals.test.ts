import { test } from 'vitest'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, db, customer, goods } = await startFilledTestStore()
/** The app sends deleted lines with quantity 0. */
const sell = (Amount: number) => () =>
  api('POST', '/salesorderinfo', { SalesOrder: { CustomerID: customer }, SaleOrderProducts: [createLine(goods, Amount, 10)] })

test.each<Refusal>([
  ['a sale without products', sell(0), -1, '请先选择货品', sell(1)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
