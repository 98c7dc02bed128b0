import { isDone } from '#model/reply.ts'
import { patchLoginInfo } from '#src/app/account/loginInfo.ts'
import { noReplyText, refusalReason } from '#src/datas/http.ts'
import { httpUser } from '#src/datas/user.ts'
import { device } from '#src/device/device.ts'
import { whileSaving } from '#src/runtime/dialogs.ts'
import { txt } from '#src/utils/txt.ts'

/** Binds the phone's WeChat account to the signed-in user. Returns the reason if this fails. */
export const bindWeChat = async (): Promise<string | undefined> => {
  const code = await device.wechat.signInCode()
  if (!code) return txt('取消授权')
  const reply = await whileSaving(() => httpUser.wxAppLoginBangding(code))
  if (!isDone(reply)) return reply.ret ? refusalReason(reply) || txt('绑定失败') : noReplyText
  const { Data } = await httpUser.getUserInfoList()
  if (Data) patchLoginInfo({ WxNickName: Data.WxNickName, WxAppOpenID: Data.WxAppOpenID })
}
