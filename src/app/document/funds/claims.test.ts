import { beforeEach, expect, test } from 'vitest'
import { Right } from '#model/rights.ts'
import { fakeStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { claimRefusal, newClaim, type ClaimForm } from './claims.ts'

const kept = fakeStorage()
beforeEach(() => { kept.clear() })

const mine = { ID: 7, UserID: 1, Price: 48.5 }
const ofAColleague = { ...mine, UserID: 2 }

test.each<[string, Partial<ClaimForm>, right: number | undefined, refusal: string | undefined]>([
  ['a new one', { Price: 0.01 }, undefined, undefined],
  ['one without a price', { ...mine, Price: 0 }, Right.otherExpense, '请输入正确的金额'],
  ['his own', mine, undefined, undefined],
  ['his own once it was paid back', { ...mine, Status: 1 }, undefined, '没有相关权限'],
  ['that one, if he may spend money', { ...mine, Status: 1 }, Right.otherExpense, undefined],
  ['a colleague\'s', ofAColleague, Right.deleteFunds, '没有相关权限'],
  ['a colleague\'s, if he may spend money', ofAColleague, Right.otherExpense, undefined],
])('whether somebody may save a claim: %s', (_, claim, right, refusal) => {
  kept.set('vantrel.loginInfo', '{"UserID":1,"StoreID":1}')
  storage.set('roleStr', String(right ?? ''))
  expect(claimRefusal({ ...newClaim(), ...claim })).toBe(refusal)
})
