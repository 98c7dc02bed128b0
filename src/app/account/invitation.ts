import type { Reply } from '#model/reply.ts'
import { fillTxt } from '#src/app/language.ts'
import { errorText } from '#src/datas/http.ts'
import { device } from '#src/device/device.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** Shares an invitation to join the owner's store. Invited people verify their own mobile number. */
export const inviteStaff = (storeName = storage.get('loginInfo')?.ShopName ?? '') => {
  const mobile = storage.get('loginInfo')?.Mobile ?? ''
  return device.sharing.share({
    title: fillTxt('{}邀请您加入店铺[{}]', mobile, storeName),
    path: pageUrl('/pages/personal/pages/personal/wxInvite/wxInvite', {
      userId: storage.get('userId') ?? 0,
      storeID: storage.get('loginInfo')?.StoreID ?? 0,
      storeName,
      mobile,
    }),
    copied: txt('邀请已复制，请粘贴发送给员工'),
  })
}

const refusals: Partial<Record<number, string>> = txt({
  [-202]: '权限不足，您不是老板身份',
  [-2011]: '当前用户已经加入该门店，无需重复加入',
  [-2012]: '当前用户已经加入其他门店',
})

export const joiningRefusal = (reply: Reply, otherwise: string) => refusals[reply.ret] ?? errorText(reply, otherwise)
