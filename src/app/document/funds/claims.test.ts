import { beforeEach, expect, test } from 'vitest'
import { Right } from '#model/rights.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { claimRefusal, newClaim, type ClaimForm } from './claims.ts'

const kept = stubLocalStorage()
beforeEach(() => { kept.clear() })

const mine = { ID: 7, UserID: 1, Price: 48.5 }
const ofAColleague = { ...mine, UserID: 2 }

test.each<[string, Partial<ClaimForm>, right: number | undefined, refusal: string | undefined]>([
  ['that is new can be saved without the right to enter expenses', { Price: 0.01 }, undefined, undefined],
  ['is refused if its amount is 0', { ...mine, Price: 0 }, Right.otherExpense, '请输入正确的金额'],
  ['can be saved by the employee who entered it', mine, undefined, undefined],
  ['that is already paid is refused without the right to enter expenses', { ...mine, Status: 1 }, undefined, '没有相关权限'],
  ['that is already paid can be saved with the right to enter expenses', { ...mine, Status: 1 }, Right.otherExpense, undefined],
  ['of a colleague is refused without the right to enter expenses', ofAColleague, Right.deleteFunds, '没有相关权限'],
  ['of a colleague can be saved with the right to enter expenses', ofAColleague, Right.otherExpense, undefined],
])('an expense claim %s', (_, claim, right, refusal) => {
  kept.set('vantrel.loginInfo', '{"UserID":1,"StoreID":1}')
  storage.set('roleStr', String(right ?? ''))
  expect(claimRefusal({ ...newClaim(), ...claim })).toBe(refusal)
})
