/*
 * Checks that certain requests are refused with the right code and message and leave the database
 * unchanged. Each row also has a similar request that is valid, so that a refusal can't come from
 * some other mistake in the request.
 */
import { test } from 'vitest'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, db, customer, supplier, goods } = await startFilledTestStore()
// Gives the supplier a purchase, which the refused deletion below depends on.
await api('POST', '/purchaseorder', {
  PurchaseOrder: { SupplierID: supplier, TotalPriceFinal: 40 }, PurchaseOrderProducts: [createLine(goods, 10, 4)],
})
const { Data: unusedSupplier } = await api('POST', '/supplier', { SupplierName: '宜兴陶厂' })

/**
 * These helpers return functions, so nothing is sent while the table is being built.
 */
const addCustomer = (balances: object) => () => api('POST', '/customer', { Name: '李四', MemberLevel: 1, ...balances })
const deleteSupplier = (SupplierID: unknown) => () => api('DELETE', `/supplier/${SupplierID}`)
const quote = (TargetID: number) => () => api('POST', '/customer/offer', { ProductID: goods, TargetID, WholesalePrice: 8 })

// The rows share one store.
test.each<Refusal>([
  ['a new customer with a card balance below 0', addCustomer({ CardBalance: -50 }), -1, '金额不能小于零', addCustomer({ CardBalance: 50 })],
  ['a new customer with points below 0', addCustomer({ MemberPoints: -50 }), -1, '金额不能小于零', addCustomer({ MemberPoints: 50 })],
  ['deleting a supplier with a purchase', deleteSupplier(supplier), 205, '已发生业务数据，无法直接删除', deleteSupplier(unusedSupplier)],
  ['a quote for a walk-in customer', quote(1), -1, '请选择客户', quote(customer)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
