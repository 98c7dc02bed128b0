import { isDone } from '#model/reply.ts'
import type { User } from '#model/user.ts'
import { createFirstStore, defaultStoreName } from '#src/app/account/firstStore.ts'
import { getUserInfo } from '#src/app/account/session.ts'
import { keepSignIn } from '#src/app/account/signIn.ts'
import { updataRolejudge } from '#src/app/rights.ts'
import { noReplyText } from '#src/datas/http.ts'
import { httpStore } from '#src/datas/store.ts'
import { httpUser } from '#src/datas/user.ts'
import { device } from '#src/device/device.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/*
 * Signs in users who follow a link to one of the store's lists. Inside WeChat their WeChat account is enough: new users get
 * an account and a first store on the way. If a function returns a text in place of the user, the sign-in has failed for
 * this reason.
 */

export const authorizationRequired = txt('请授权后再使用')

const registerWithWeChat = async (): Promise<boolean> => {
  const identity = await getUserInfo()
  const { nickName = '', avatarUrl = '' } = identity?.profile ?? {}
  return identity !== undefined && isDone(await httpUser.userAppletRegsiter({ Code: identity.code, WxName: nickName, ImgPath: avatarUrl }))
}

const signInOrRegister = async (isNewcomer = false): Promise<User | string> => {
  const identity = await getUserInfo()
  if (!identity) return authorizationRequired
  const { ret, Data } = await httpUser.wxAppletLogin(identity.code)
  if (ret === 0) return noReplyText
  if (ret !== 200 || !Data) return txt('微信登录失败，请用手机登录')
  const { Token, User } = Data
  if (!User) return !isNewcomer && await registerWithWeChat() ? signInOrRegister(true) : txt('微信登录失败，请点击去登录！')
  if (!Token) return txt('siml_stop账号停用')
  await keepSignIn(Token, User)
  return storage.get('loginInfo') ?? User
}

/** Outside WeChat, the link opens for the user who is signed in on this phone. */
const storedUserOrError = (): User | string => storage.get('token') && storage.get('loginInfo') || txt('微信登录失败，请点击去登录！')

const enterStoreOrError = async ({ StoreID, LoginStatus }: User) => {
  const [hasRights, { ret, Data: stores = [] }] = await Promise.all([updataRolejudge(), httpStore.getStoreList()])
  if (!hasRights || ret === 0) return noReplyText
  if (stores.length ? stores.every(({ Status }) => !Status) : LoginStatus === 0) return txt('该门店已被禁用，请联系管理员')
  if (!stores.length) await httpStore.postStoreLogin(StoreID)
}

/**
 * Resolves to undefined once the user may see the store's lists, otherwise to the reason why not. `showStep` is called
 * before each slow step, with its name.
 */
export const enterFromLink = async (showStep: (step: string) => void) => {
  const user = await device.wechat.isAvailable() ? await signInOrRegister() : storedUserOrError()
  if (typeof user === 'string') return user
  const enter = (person: User) => {
    showStep(txt('获取货品数据'))
    return enterStoreOrError(person)
  }
  if (user.StoreID) return enter(user)
  showStep(txt('创建店铺中'))
  const { owner } = await createFirstStore(defaultStoreName(user.UserName), 15)
  return owner ? enter(owner) : txt('获取数据失败，请去登录获取数据')
}
