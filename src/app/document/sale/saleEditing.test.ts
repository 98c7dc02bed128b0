import { reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { newGoodsForm } from '#src/app/document/forms.ts'
import { taken } from '#src/app/document/lines.ts'
import { fakeStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { takeSaleHandbacks } from './saleEditing.ts'
import type { SaleView } from './saleView.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({ showToast: vi.fn() }))
vi.mock('./offers.ts', () => ({ readOffers: async () => [{ ProductID: 1, RetailPrice: 0, WholesalePrice: 19, Desc: '' }] }))
fakeStorage()

test('a saved sale that gets another customer has his quotes', async () => {
  const pot = { ProductID: 1, ProductName: '茶壶', ProductPic: '', BarCode: '', Spec: '', UnitID: 0, RetailPrice: 25, WholesalePrice: 25, count: 2, price: 25 }
  // As pages hold it.
  const sale = reactive(Object.assign({} as SaleView, {
    isReturn: false, stored: { SalesOrder: { ExpressID: '' } }, customer: { CustomerID: 5, Name: '甲', CustomerType: 0 },
    saleShipment: { ...newGoodsForm(), items: taken([pot]), totalAmount: 50, amountReceivable: 50 },
  }))
  storage.set('billingSource', 'customer')
  storage.set('guestInfo', { CustomerID: 6, Name: '乙', CustomerType: 0 })
  takeSaleHandbacks(sale, true)
  await vi.waitFor(() => expect(sale.saleShipment.items[0]?.price).toBe(19))
})
