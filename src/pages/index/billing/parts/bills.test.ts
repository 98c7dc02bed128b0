import { beforeEach, expect, test } from 'vitest'
import { fakeStorage } from '#src/runtime/storage.fake.ts'
import { clearForm, newBilling } from './bills.ts'

beforeEach(() => { fakeStorage() })

test('an emptied bill that got no answer keeps its name: saving asks which one is meant', () => {
  const bill = newBilling({})
  const { RequestID } = Object.assign(bill.forms.saleShipment, { isUnanswered: true })
  clearForm(bill, 'saleShipment')
  expect(bill.forms.saleShipment).toMatchObject({ RequestID, isUnanswered: true })
})
