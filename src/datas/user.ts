import type {
  AccountBinding, ImageCode, ImageCodeCheck, LoginResult, MobileBinding, MobileChange, PasswordChange, PasswordReset,
  Registration, SignIn, SmsCodeCheck, SmsPurpose, User, WeChatLink, WeChatRegistration,
} from '#model/user.ts'
import { anonymous, del, get, post, put, encodePathSegment } from '#src/datas/http.ts'
import { settings } from '#src/runtime/settings.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    loginInfo: User
    userId: number
    /** The mobile number of the last sign-in. It stays stored after signing out. */
    Mobile: string
  }
}

const { AppKey } = settings

/** Passwords are sent as MD5 digests in upper case. These functions add the `AppKey` themselves. */
export const httpUser = {
  login: (credentials: SignIn) => anonymous.post<LoginResult>(`/user/applet/login/${AppKey}`, credentials),
  /** Continues the session that the phone has stored; 203 = it has ended. */
  goOn: () => post<LoginResult>('/user/goon'),
  register: (registration: Omit<Registration, 'AppletKey'>) =>
    anonymous.post('/user/regsiter', { ...registration, AppletKey: AppKey || 0 }),
  resetPasswd: (reset: PasswordReset) => anonymous.put('/user/password/reset', reset),
  unlogin: () => post('/user/unlogin'),

  // Sign-in through WeChat; `code` is WeChat's own one-time code.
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
  delUser: (password: string) => del(`/user/account/cancellation/${encodePathSegment(password)}`),

  putHomePage: (itemIDs: readonly number[]) => put('/user/homepage', `"${itemIDs.join(',')}"`),
  putHomePageDefault: (home: User['DefaultHome']) => put('/user/homepage/default', home),
}

export const httpVerifyCode = {
  getImageCode: (guid: string) => anonymous.get<ImageCode>(`/verifycode/image/${encodePathSegment(guid)}`),
  postImageCode: (check: ImageCodeCheck) => anonymous.post('/verifycode/image/check', check),
  /**
   * `Data` -201 = the number already has an account, -204 = it has none, -1 and -100 = too many requests. Otherwise the text
   * message was sent.
   */
  getSmsCodeByImgCode: (guid: string, mobile: string, purpose: SmsPurpose) =>
    anonymous.get<number>(`/verifycode/sms/${encodePathSegment(guid)}/${encodePathSegment(mobile)}/${purpose}`),
  /** Checks a code that was requested with an image code (`getSmsCodeByImgCode`). Returns the proof that the mobile number was verified. */
  verifycodeSmsByImgCode: (check: SmsCodeCheck) => anonymous.post<string>('/verifycode/sms/checknew', check),
  /** `Data` "-2" = the number already has an account, "-1" = too many requests. */
  getSmsCode: (mobile: string) => post<string>('/verifycode/sms', mobile),
  /** Checks a code for a new mobile number or for joining a store. Returns the proof that the mobile number was verified. */
  verifycodeSms: (check: SmsCodeCheck) => anonymous.post<string>('/verifycode/sms/check', check),
}
