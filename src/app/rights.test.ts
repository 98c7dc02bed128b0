/*
 * Checks how stored rights decide which report opens, and how replies from the server change those
 * rights. The tests share one fake storage: some write rights to it directly, others let
 * `updataRolejudge` do so from a mocked reply, and `may` then reads them back. It is emptied
 * before each test, as rights left by one would change the result of the next.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { handleReportJuge } from '#src/app/reports/reports.ts'
import { may, showNoPermission, updataRolejudge } from '#src/app/rights.ts'
import { httpStore } from '#src/datas/store.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'

vi.mock('#src/runtime/dialogs.ts', () => ({ showToast: () => {} }))
const kept = stubLocalStorage()
beforeEach(() => { kept.clear() })

// `goodsCount` has no `right`, so `may` gets undefined and asks for a manager: an employee with 36
// lands on the first report they may see. With 16 and 57 no report in the list is allowed, which
// leaves the stock warnings.
it.each([
  { asked: 'saleCount', isMaster: true, roleStr: '', opens: 'saleCount' },
  { asked: 'saleCount', isMaster: false, roleStr: '38,40', opens: 'profitStat' },
  { asked: 'goodsCount', isMaster: false, roleStr: '36', opens: 'saleCount' },
  { asked: 'incomeAnalyze', isMaster: false, roleStr: '16,57', opens: 'reportInventoryWarning' },
])('with the rights $roleStr (manager: $isMaster), a link to the report $asked opens $opens', ({ asked, isMaster, roleStr, opens }) => {
  storage.set('isMaster', isMaster)
  storage.set('roleStr', roleStr)
  expect(handleReportJuge(asked).page).toBe(opens)
})

it('rights stay if the server doesn\'t reply, and are removed if it refuses; the role is in the first row of the reply', async () => {
  const answer = vi.spyOn(httpStore, 'getStoreAuthList')
  const rows = [{ StoreRoleID: 3, StoreBaseAuthID: 16 }, { StoreRoleID: 1, StoreBaseAuthID: 4 }]
  answer.mockResolvedValue({ ret: 200, Data: rows })
  await updataRolejudge()
  answer.mockResolvedValue({ ret: 0 })
  await updataRolejudge()
  // The refusal to reply (`ret` 0) came after the rights "16,4" were stored. 6 must not count as a
  // right just because the text contains that digit.
  expect([may(), may(16), may(6), may(4)]).toEqual([false, true, false, true])

  answer.mockResolvedValue({ ret: 200, Data: rows.toReversed() })
  await updataRolejudge()
  expect(may()).toBe(true)

  answer.mockResolvedValue({ ret: 500 })
  await updataRolejudge()
  expect([may(), may(16)]).toEqual([false, false])
})

it('the notice "no permission" reads the rights again, so that a new right works with the next tap', async () => {
  vi.spyOn(httpStore, 'getStoreAuthList').mockResolvedValue({ ret: 200, Data: [{ StoreRoleID: 6, StoreBaseAuthID: 25 }] })
  expect(may(25)).toBe(false)
  showNoPermission()
  // `showNoPermission` doesn't wait for the rights it requests, so the test has to poll.
  await vi.waitFor(() => expect(may(25)).toBe(true))
})

it('rights are ignored if another user has signed in since they were requested', async () => {
  kept.set('vantrel.loginInfo', '{"UserID":1,"StoreID":1}')
  const answer = Promise.withResolvers<Awaited<ReturnType<typeof httpStore.getStoreAuthList>>>()
  vi.spyOn(httpStore, 'getStoreAuthList').mockReturnValue(answer.promise)
  // The session is noted when the call starts, before the reply. The user must therefore change
  // between this line and `resolve`; the store stays the same, so the user alone makes the
  // difference.
  const read = updataRolejudge()
  kept.set('vantrel.loginInfo', '{"UserID":2,"StoreID":1}')
  answer.resolve({ ret: 200, Data: [{ StoreRoleID: 1, StoreBaseAuthID: 4 }] })
  await read
  expect(may(4)).toBe(false)
})
