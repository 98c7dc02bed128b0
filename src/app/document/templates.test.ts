import { expect, test } from 'vitest'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { toBillLines } from './lines.ts'
import { toFeeRecord } from './sale/saleRecords.ts'
import { splitFeesByPayer } from './sale/savedSale.ts'
import { goodsTemplateKinds, passTemplateToForm, newTemplate } from './templates.ts'

test('a template passes on only the extra fees that it has, so that the others on the form stay', () => {
  stubLocalStorage()
  const items = toBillLines([{ ProductID: 1, ProductName: '鸡精', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 1, price: 5 }])
  const fees = splitFeesByPayer({ ...toFeeRecord({}), ExpendFreightCost: 20 }, { SalesOtherIncome: 0, SalesOtherExpend: 20 })
  passTemplateToForm(goodsTemplateKinds.sale, newTemplate({ ModelName: '每周', items, ...fees }))
  expect([storage.take('otherIncome'), storage.take('otherExpend')]).toEqual([undefined, fees.otherExpend])
})
