import { z } from 'zod'
import type { MemberSetting } from '#model/member.ts'
import { Right } from '#model/rights.ts'
import type { Db } from '#server/data/db.ts'
import { everyone } from '#server/requests/access.ts'
import { done, saved } from '#server/requests/replies.ts'
import { mergeEdit, oldValues } from '#server/requests/edits.ts'
import { flag, int, num } from '#server/requests/fields.ts'
import { get, put } from '#server/requests/http.ts'

/** Discounts and points are off until the owner switches them on. */
const defaultSetting = {
  DiscountLevel1: 9.8, DiscountLevel2: 9.5, DiscountLevel3: 9,
  ISDiscount: 0, ISPoint: 0, Point: 1, PointPay: 100, PointMax: 5000,
}

export const findMemberSetting = (db: Db, StoreID: number) => {
  const row = db.get<Omit<MemberSetting, 'ISDiscount' | 'ISPoint'> & { ISDiscount: number, ISPoint: number }>(
    'select * from membersetting where StoreID = ?',
    StoreID,
  )
  return row && { ...row, ISDiscount: Boolean(row.ISDiscount), ISPoint: Boolean(row.ISPoint) }
}

/** Erasing a store's data keeps these settings, so the store may have them already. */
export const addInitialMemberSetting = (db: Db, StoreID: number) => {
  if (!findMemberSetting(db, StoreID)) db.insert('membersetting', { StoreID, ...defaultSetting })
}

const setting = z.object({
  DiscountLevel1: num, DiscountLevel2: num, DiscountLevel3: num,
  ISDiscount: flag, ISPoint: flag, Point: num, PointPay: int, PointMax: int, Before: oldValues,
})

export const memberSettingRoutes = [
  // The app expects an empty text if a store has no settings, not null.
  get('/customer/membersetting/detail', ({ db, StoreID }) => done<MemberSetting | ''>(findMemberSetting(db, StoreID) ?? ''), everyone),

  put('/customer/member/setting', setting, ({ db, StoreID }, { Before, ...sent }) => {
    const stored = findMemberSetting(db, StoreID)
    if (stored) db.update('membersetting', mergeEdit(sent, stored, Before), { StoreID })
    else db.insert('membersetting', { ...sent, StoreID })
    return saved()
  }, { right: Right.seeCustomers }),
]
