import { test } from 'vitest'
import { findMainWarehouseID } from '#server/ledger/documentReferences.ts'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { api, db, StoreID } = startTestStore()
const { Data: branch } = await api('POST', '/warehouse', { WarehouseName: '东郊仓', Status: 1 })
const deleteWarehouse = (WarehouseID: unknown) => () => api('DELETE', `/warehouse/${WarehouseID}`)

test.each<Refusal>([
  ['deleting the main warehouse', deleteWarehouse(findMainWarehouseID(db, StoreID)), 205, '主仓库不能删除', deleteWarehouse(branch)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
