import { expect, test } from 'vitest'
import type { PurchaseOrder } from '#model/purchase.ts'
import { withItemsAtRate } from '#src/app/document/amounts.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { applyTypedChange } from '#src/app/document/lines.ts'
import { formFromStored, lineFromStored } from '#src/app/document/savedForm.ts'
import { editedPurchaseRefusal, purchaseFees, purchaseToSend, supplierWithoutPurchaseDebt, purchaseTerms, type PurchaseView } from './purchaseView.ts'

/** A saved purchase of 10 pieces at 6.00 with a rate of 90 %; 2 pieces are in stock now. */
const view = (order: Partial<PurchaseOrder> = {}, changes: Partial<GoodsForm> = {}, isReturn = false): PurchaseView => {
  const line = {
    OrderProductID: 71, OrderID: 7, GroupID: 0, StoreID: 1,
    BarCode: '', UnitID: 1, ProductID: 5, ProductName: '大米', ProductPic: '', Spec: '',
    Amount: 10, Price: 6, TotalPrice: 60, TotalPriceFinal: 54,
  }
  const PurchaseOrder: PurchaseOrder = {
    OrderID: 7, GroupID: 0, StoreID: 1, SupplierID: 3, SupplierName: '田园粮油',
    Status: 0, Count: 10, OrderDate: '2024-05-03T09:05:07', OrderType: 0, Pay: 54, OperatorID: 1, SalesmanID: 0,
    TotalPrice: 60, TotalPriceFinal: 54, SettleAccountID: 1, ExpressID: '', Desc: '', WarehouseID: 0, ProductNames: '大米', ...order,
  }
  const items = [{ ...lineFromStored(line, undefined, []), Amount: 2 }]
  return {
    isReturn,
    stored: { PurchaseOrder, PurchaseOrderProducts: [line] },
    saleShipment: { ...formFromStored(PurchaseOrder, items, '', { otherIncome: purchaseFees(PurchaseOrder) }), ...changes },
    supplier: { SupplierID: PurchaseOrder.SupplierID, SupplierName: PurchaseOrder.SupplierName, Payables: 100 },
    SettleAccountID: 1,
    freightAccountID: 1,
  }
}

const recounted = (purchase: PurchaseView, count: number) =>
  withItemsAtRate(
    purchase.saleShipment.discountRate,
    purchase.saleShipment,
    purchase.saleShipment.items.map(line => applyTypedChange(line, { count })),
    purchaseTerms(purchase),
  )

test('a saved purchase with another quantity keeps its discount, and stays fully paid or partly paid as before', () => {
  expect(recounted(view(), 8)).toMatchObject({ amountReceivable: 43.2, realIncome: 43.2 })
  const onCredit = view({ Pay: 20 })
  expect(recounted(onCredit, 8)).toMatchObject({ amountReceivable: 43.2, realIncome: 20 })
  expect(recounted({ ...onCredit, saleShipment: recounted(onCredit, 0) }, 8)).toMatchObject({ amountReceivable: 43.2, realIncome: 20 })
  // The supplier's extra fees of 12.00 stay, and are paid with the products.
  expect(recounted(view({ Pay: 66, SalesOtherIncome: 12 }), 8)).toMatchObject({ amountReceivable: 43.2, realIncome: 55.2 })
  // The purchase was saved without a price, so nothing was paid: it stays unpaid.
  expect(recounted(view({ TotalPrice: 0, TotalPriceFinal: 0, Pay: 0 }), 8)).toMatchObject({ amountReceivable: 48, realIncome: 0 })
})

test('a line that was removed from a purchase is sent with quantity 0', () => {
  expect(purchaseToSend(view({}, { items: [] })).PurchaseOrderProducts).toMatchObject([{ OrderProductID: 71, Amount: 0, OldAmount: 10 }])
})

/**
 * A purchase that had arrived, and is set back to "on its way". That is refused if it has returns, so if fewer than its 10
 * pieces can still be returned (`Amount`).
 */
const putBack = (Amount: number) => {
  const purchase = view({ IsArrival: 1 }, { IsArrival: 0 })
  const Lines = purchase.stored.PurchaseOrderProducts.map(line => ({ ...line, Amount, SoldAmount: 10 }))
  const Returnable = { Lines, TotalPrice: 60, TotalPriceFinal: 54, Fees: 0, Pay: 54, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0 }
  return { ...purchase, stored: { ...purchase.stored, Returnable } }
}

const ofCounter = { SupplierID: 1 }
test.each<[string, PurchaseView, string | undefined]>([
  ['is refused if it pays more than is due', view({}, { realIncome: 55 }), '本单实收不能大于折后应收'],
  ['may also pay the supplier\'s extra fees', view({ SalesOtherIncome: 12 }, { realIncome: 66 }), undefined],
  ['may keep a payment above the amount due', view({ Pay: 60 }), undefined],
  ['can\'t raise a payment that is above the amount due', view({ Pay: 60 }, { realIncome: 61 }), '本单实收不能大于折后应收'],
  ['can\'t be on credit with the walk-in supplier', view(ofCounter, { realIncome: 50 }), '零散供应商不能欠款'],
  ['is refused without products', view({}, { items: [], realIncome: 0, amountReceivable: 0 }), '请填写单据明细'],
  ['can\'t be set back to "on its way" if it has returns', putBack(8), '该单据已有退货，请先删除退货单'],
  ['can be set back to "on its way" if it has no returns', putBack(10), undefined],
  ['may be on credit with a stored supplier', view({}, { realIncome: 0 }), undefined],
  ['return may get back more than it is worth, unlike a new one', view({}, { realIncome: 55 }, true), undefined],
  ['return can\'t get back more than it is worth from the walk-in supplier', view(ofCounter, { realIncome: 55 }, true), '零散供应商不能欠款'],
])('an edited purchase %s', (_, purchase, refusal) => {
  expect(editedPurchaseRefusal(purchase)?.text).toBe(refusal)
})

test('an edited purchase return may take what is in stock and what it took before, but no more', () => {
  const giving = (count: number) => {
    const purchase = view({}, {}, true)
    return editedPurchaseRefusal({ ...purchase, saleShipment: recounted(purchase, count) })
  }
  expect(giving(12)).toBeUndefined()
  expect(giving(13)).toMatchObject({ text: 'siml_退货大于库存', short: [{ Amount: 12 }] })
})

test('if one document is left out of the debt to a supplier, the debt is lower for an unpaid purchase, and higher for an unpaid return', () => {
  expect(supplierWithoutPurchaseDebt(view({ Pay: 20 })).Payables).toBe(66)
  expect(supplierWithoutPurchaseDebt(view({ Pay: 20 }, {}, true)).Payables).toBe(134)
})
