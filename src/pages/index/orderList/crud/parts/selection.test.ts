/*
 * Checks how a selection for delivery survives a fresh read of the reservation, and what is
 * printed once it is completed. The table calls restoreSelection directly, while the last test
 * runs readReservation into toPrintedLines against mocked server modules.
 */
import { expect, test, vi } from 'vitest'
import { readReservation, restoreSelection, toPrintedLines, type ChosenLine } from './selection.ts'

const completedOrder = {
  ReserveOrder: { Status: 2 },
  ReserveOrderProducts: [{ ProductID: 1, Amount: 10, SendedAmount: 10.35, Price: 10, TotalPrice: 100 }],
}
// Vitest lifts this call above the imports, so `completedOrder` may be read only inside the
// function, which runs after the constant is set.
vi.mock('#src/datas/reserve.ts', () => ({ httpReserveOrder: {
  getReserveOrderInfo: async () => ({ ret: 200, Data: completedOrder }),
  getSalesDetailList: async () => ({ ret: 200, Data: [] }),
} }))
vi.mock('#src/datas/product.ts', () => ({ httpProduct: { getUnits: async () => ({ ret: 200, Data: [] }) } }))

/** A line with `waitSend` pieces to be delivered, of which `count` are selected. */
const line = (count: number, waitSend: number, isChecked = count > 0): ChosenLine => ({
  OrderProductID: 1, ProductID: 1, ProductName: '杯子', ProductPic: '', BarCode: '', Spec: '', UnitID: 1,
  price: 10, goodsMoney: 10 * count, delivered: 9, count, waitSend, isChecked,
})

test.each<[string, ChosenLine, number, ChosenLine]>([
  ['a selected part of a line stays selected', line(2, 3), 3, line(2, 3)],
  ['a selected part of a line stays the same if more is ordered', line(2, 3), 5, line(2, 5)],
  ['a selected part of a line is lowered to the rest if others have delivered some', line(2, 3), 1, line(1, 1)],
  ['a line that was not selected stays so', line(3, 3, false), 5, line(5, 5, false)],
  ['a quantity above the ordered one stays', line(12, 10), 10, line(12, 10)],
  ['a line that was selected completely stays so if more is ordered', line(3, 3), 5, line(5, 5)],
  ['a line that was delivered completely is selected if more is ordered', line(0, 0), 2, line(2, 2)],
  ['a line that others have delivered completely is no longer selected', line(3, 3), 0, line(0, 0)],
])('when a reservation is read again while products are selected for delivery, %s', (_, before, waitSend, after) => {
  // The fresh line starts with its whole rest selected, as after a read. With 2 of 3 chosen and 1
  // left, the count becomes min(2, 1) = 1. toEqual compares `goodsMoney` too, so a stale amount
  // fails.
  expect(restoreSelection([line(waitSend, waitSend)], [before])).toEqual([after])
})

test('a completed reservation is printed with the delivered quantity, also if more was delivered than ordered', async () => {
  const { Data } = await readReservation(1, () => [])
  // 10.35 delivered pieces at 10 make 103.5, not the ordered 100.
  expect(Data && toPrintedLines(Data.order, Data.lines)).toMatchObject([{ Amount: 10.35, TotalPrice: 103.5 }])
})
