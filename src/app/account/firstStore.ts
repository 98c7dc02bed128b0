import { fillPlaceholders, isDone } from '#model/reply.ts'
import type { User } from '#model/user.ts'
import { keepLoginInfo } from '#src/app/account/loginInfo.ts'
import type { SendForReply } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { httpStore } from '#src/datas/store.ts'
import { storage } from '#src/runtime/storage.ts'

/** The name of a new store, until its owner changes it. */
export const defaultStoreName = (owner: string) => fillPlaceholders(translateTxt('{}的店铺'), [owner])

/** The fields that are still empty in a new store. */
export const blankStore = { StoreID: 0, StoreNo: 0, GroupID: 0, BusinessMode: 0, Address: '', Tel: '', QQ: '' } as const

/** Creates the first store of the signed-in user, who becomes its owner. */
export const createFirstStore = async (ShopName: string, IndustryID: number, sendForReply: SendForReply = call => call()) => {
  const reply = await sendForReply(() => httpStore.createStore({
    ...blankStore,
    ShopName,
    IndustryID,
    Creator: 0,
    Referrer: storage.get('referrerId') ?? '',
    ReferrerStoreID: storage.get('referrerStoreId') ?? '',
    Platform: 0,
  }))
  const user = storage.get('loginInfo')
  if (!isDone(reply) || !reply.Data || !user) return { reply }
  const owner: User = { ...user, StoreID: reply.Data.ReturnResult, ShopName, Role: 1 }
  keepLoginInfo(owner)
  storage.set('referrerId', 0)
  storage.set('referrerStoreId', 0)
  return { reply, owner }
}
