/*
 * Has the warehouse confirm a purchase return under two-step stock, then tries to change its
 * quantity with the setting on or off, which decides the text of the refusal.
 */
import { test } from 'vitest'
import { expectRefusal } from '#server/testing/expectRefusal.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

test.each([
  ['while two-step stock is on', 1, '货品已出入库，请先作废出入库单'],
  ['after two-step stock was switched off', 0, '货品已出入库，请另开单据更正'],
])('changing the quantity in a return that the warehouse has confirmed is refused %s, and stores nothing', async (_, isStillOn, text) => {
  const { api, db, supplier, goods } = await startFilledTestStore()
  const setTwoStepStock = (ConfigItemValue: number) => api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue })
  const saveReturn = (OrderID: number, Amount: number, Price: number) => () => api(OrderID ? 'PUT' : 'POST', '/purchasereturnorder', {
    PurchaseOrder: { OrderID, SupplierID: supplier, TotalPriceFinal: Amount * Price },
    PurchaseOrderProducts: [createLine(goods, Amount, Price)],
  })
  // Must precede the save, otherwise the return is booked at once and nothing waits for
  // confirmation.
  await setTwoStepStock(1)
  await saveReturn(0, 10, 4)()
  await api('POST', '/stockinout/out', { StockInOut: { ROrderID: 1, Source: 'JTD' }, StockInOuItems: [{ ProductID: goods, Amount: 10 }] })
  await setTwoStepStock(isStillOn)
  // Changing 10 to 9 is refused; the last request keeps 10 and corrects only the price, which
  // confirmed goods allow.
  await expectRefusal(db, saveReturn(1, 9, 4), -1, text, saveReturn(1, 10, 3))
})
