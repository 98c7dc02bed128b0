import { beforeEach, expect, test } from 'vitest'
import { fakeStorage } from '#src/runtime/storage.fake.ts'
import { clearForm, newBillingState } from './billingState.ts'

beforeEach(() => { fakeStorage() })

test('an unanswered form that is emptied keeps its RequestID and state, so that saving can ask which document is meant', () => {
  const bill = newBillingState({})
  const sent = { isUnanswered: true, at: '2026-12-29 09:00:00', isRefused: true }
  const { RequestID } = Object.assign(bill.forms.saleShipment, sent)
  clearForm(bill, 'saleShipment')
  expect(bill.forms.saleShipment).toMatchObject({ RequestID, ...sent })
})
