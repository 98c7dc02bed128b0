import { expect, test } from 'vitest'
import { signedPrice, numberPrefixAndLabel, findViewPath } from './statement.ts'

test.each([
  [1, '销售单', 'XSD', '增加', 12.5, 'saleOrder'],
  [2, '销售退货单', 'XTD', '增加', -12.5, 'returnOrder'],
  [3, '收款单', 'SKD', '收回', 12.5, 'salePayment'],
  [6, '预订单', 'XSDD', '收回', 12.5, undefined],
  [9, '调整单', '', '增加', 12.5, undefined],
])('in the statement, a document of type %i (%s) has the number prefix "%s", the label %s, the amount %s and the page %s', (TypeID, OrderTypeName, prefix, label, price, view) => {
  const item = { OrderID: 1, TypeID, OrderTypeName, Price: 12.5, Collected: 0, Created: 0 }
  expect([numberPrefixAndLabel(item), signedPrice(item), findViewPath(item)?.split('/').at(-1)]).toEqual([{ prefix, label }, price, view])
})
