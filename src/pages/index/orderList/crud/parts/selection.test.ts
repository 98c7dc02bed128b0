import { expect, test } from 'vitest'
import { withEarlierChoice, type ChosenLine } from './selection.ts'

/** A line with `waitSend` pieces to be delivered, of which `count` are selected. */
const line = (count: number, waitSend: number, isChecked = count > 0): ChosenLine => ({
  OrderProductID: 1, ProductID: 1, ProductName: '杯子', ProductPic: '', BarCode: '', Spec: '', UnitID: 1,
  price: 10, goodsMoney: 10 * count, ordered: 9, count, waitSend, isChecked,
})

test.each<[string, ChosenLine, number, ChosenLine]>([
  ['a part that was chosen stays', line(2, 3), 3, line(2, 3)],
  ['also once more are ordered', line(2, 3), 5, line(2, 5)],
  ['but not what others have delivered', line(2, 3), 1, line(1, 1)],
  ['what was left out stays out', line(3, 3, false), 5, line(5, 5, false)],
  ['more than was ordered still goes', line(12, 10), 10, line(12, 10)],
  ['where nobody chose, all goes that waits by now', line(3, 3), 5, line(5, 5)],
  ['and what had gone before and is ordered again', line(0, 0), 2, line(2, 2)],
  ['but nothing that has gone', line(3, 3), 0, line(0, 0)],
])('what goes out of a reservation that was read anew: %s', (_, before, waitSend, after) => {
  expect(withEarlierChoice([line(waitSend, waitSend)], [before])).toEqual([after])
})
