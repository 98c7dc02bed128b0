/*
 * Sends goods and part lists with negative prices, negative amounts or a quantity of 0, and hands
 * expectRefusal the expected code and message together with the same request in acceptable form.
 */
import { test } from 'vitest'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, db, goods, service } = await startFilledTestStore()
/**
 * Returns a function, so building the table sends nothing yet. `change` is spread last and so
 * overrides the defaults.
 */
const addProduct = (change = {}) => () =>
  api('POST', '/product', { ProductName: '茶壶', Amount: 5, UnitCost: 30, RetailPrice: 50, Status: 1, ...change })
const saveParts = (Amount: number) => () =>
  api('POST', '/productcomponent', [{ ParentProductID: goods, ChildProductID: service, Amount }])

test.each<Refusal>([
  ['a product with a price below 0', addProduct({ RetailPrice: -50 }), 202, '数量和金额不能小于零', addProduct()],
  ['a product with opening stock below 0', addProduct({ Amount: -5 }), 202, '数量和金额不能小于零', addProduct()],
  ['a product with a cost below 0', addProduct({ UnitCost: -30 }), 202, '数量和金额不能小于零', addProduct()],
  ['a list of parts with quantity 0', saveParts(0), -1, '货品数量不能为0', saveParts(1)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
