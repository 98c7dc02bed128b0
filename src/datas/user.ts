import type {
  AccountBinding, ImageCode, ImageCodeCheck, LoginResult, MobileBinding, MobileChange, PasswordChange, PasswordReset,
  Registration, SignIn, SmsCodeCheck, SmsPurpose, User, WeChatLink, WeChatRegistration,
} from '#model/user.ts'
import { anonymous, del, get, post, put, encodeSegment } from '#src/datas/http.ts'
import { settings } from '#src/runtime/settings.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    loginInfo: User
    userId: number
    /** The number of the last sign-in; stays after a sign-out. */
    Mobile: string
  }
}

const { AppKey } = settings

/** Passwords travel as their upper-case MD5 digest; the operations add the client key themselves. */
export const httpUser = {
  login: (credentials: SignIn) => anonymous.post<LoginResult>(`/user/applet/login/${AppKey}`, credentials),
  /** Goes on with the session that the phone has; 203 = it has ended. */
  goOn: () => post<LoginResult>('/user/goon'),
  register: (registration: Omit<Registration, 'AppletKey'>) =>
    anonymous.post('/user/regsiter', { ...registration, AppletKey: AppKey || 0 }),
  resetPasswd: (reset: PasswordReset) => anonymous.put('/user/password/reset', reset),
  unlogin: () => post('/user/unlogin'),

  // WeChat; a code is the one-time code of WeChat's own sign-in.
  wxAppletLogin: (code: string) => anonymous.post<LoginResult>(`/user/wxapplet/login/${AppKey}`, `'${code}'`),
  wxAppletRegsiterLogin: (registration: Omit<WeChatRegistration, 'AppKey'>) =>
    anonymous.post<LoginResult>('/user/applet/regsiter/login', { ...registration, AppKey }),
  userAppletRegsiter: (registration: Omit<WeChatRegistration, 'AppKey'>) =>
    anonymous.post('/user/applet/regsiter', { ...registration, AppKey }),
  wxAppLogin: (code: string, StoreID?: number) => anonymous.post<LoginResult>('/user/wxapp/login', { Code: code, AppKey, StoreID }),
  wxBind: (binding: AccountBinding) => anonymous.post<LoginResult>('/user/wxapplet/banding', binding),
  loginBanding: (link: Omit<WeChatLink, 'AppletKey'>) => post('/user/wxapplet/bandingv1', { ...link, AppletKey: AppKey }),
  wxAppLoginBangding: (code: string) => post('/user/wxapp/banding', { Code: code, AppKey }),
  wxAppUnBangding: () => put('/user/wxapp/unbanding'),
  appletBandingMobile: (binding: MobileBinding) => put('/user/appletbandingmobilev1', binding),

  getUserInfoList: () => get<User>('/user/info'),
  putUserName: (user: Pick<User, 'UserID' | 'UserName'>) => put('/user/usrename', user),
  putMobile: (change: MobileChange) => put('/user/mobile', change),
  putPassword: (change: PasswordChange) => put('/user/password', change),
  putHeadpic: (storedPath: string) => put('/user/headpic', `'${storedPath}'`),
  setStaffPasswd: (userID: number, password: string) => put(`/user/password/reset/${userID}`, `'${password}'`),
  delUser: (password: string) => del(`/user/account/cancellation/${encodeSegment(password)}`),

  putHomePage: (itemIDs: readonly number[]) => put('/user/homepage', `"${itemIDs.join(',')}"`),
  putHomePageDefault: (home: User['DefaultHome']) => put('/user/homepage/default', home),
}

export const httpVerifyCode = {
  getImageCode: (guid: string) => anonymous.get<ImageCode>(`/verifycode/image/${encodeSegment(guid)}`),
  postImageCode: (check: ImageCodeCheck) => anonymous.post('/verifycode/image/check', check),
  /** `Data` tells whether a code was sent: -201 the number is taken, -204 it has no account, -1 and -100 asked too often. */
  getSmsCodeByImgCode: (guid: string, mobile: string, purpose: SmsPurpose) =>
    anonymous.get<number>(`/verifycode/sms/${encodeSegment(guid)}/${encodeSegment(mobile)}/${purpose}`),
  /** Answers the proof that the number was verified, as does `verifycodeSms`. */
  verifycodeSmsByImgCode: (check: SmsCodeCheck) => anonymous.post<string>('/verifycode/sms/checknew', check),
  /** `Data` "-2": the number is taken; "-1": asked too often. */
  getSmsCode: (mobile: string) => post<string>('/verifycode/sms', mobile),
  verifycodeSms: (check: SmsCodeCheck) => anonymous.post<string>('/verifycode/sms/check', check),
}
