/*
 * Exercises `clearForm` on a fresh billing state, over stubbed local storage because
 * `newBillingState` reads from it.
 */
import { beforeEach, expect, test } from 'vitest'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { clearForm, newBillingState } from './billingState.ts'

beforeEach(() => { stubLocalStorage() })

test('a form that is emptied after a lost reply keeps its RequestID, so that saving can ask whether this is another document', () => {
  const bill = newBillingState({})
  const sent = { isUnanswered: true, at: '2026-12-29 09:00:00', isRefused: true }
  // Read the ID now: `clearForm` puts a new object into `bill.forms`, whose own RequestID would
  // otherwise apply.
  const { RequestID } = Object.assign(bill.forms.saleShipment, sent)
  clearForm(bill, 'saleShipment')
  expect(bill.forms.saleShipment).toMatchObject({ RequestID, ...sent })
})
