import type { Flag } from './reply.ts'

/** 1 = owner of the current store, 2 = employee. */
export type Role = 1 | 2

export interface User {
  UserID: number
  UserName: string
  /** Empty if the account was created through WeChat and has no number yet. */
  Mobile: string
  Role: Role
  /** The current store; 0 = none yet. */
  StoreID: number
  ShopName: string
  /** The id of the store's data set: a new one begins when the data are erased or restored. */
  Book?: string
  /** 0 = no store is set to open directly after sign-in. */
  IsDefault: Flag
  /** The layout of the home screen: 1 = dashboard, 2 = grid. */
  DefaultHome: 1 | 2
  /** The selected items of the home screen's grid, such as "1,4,10". */
  HomePage: string
  /** The path or URL of the avatar. */
  UserPic: string
  WxNickName: string
  /** The WeChat identity of the phone app; empty = not bound. */
  WxAppOpenID: string
  WxOpenID?: string
  /** 0 = the account is blocked. */
  LoginStatus?: number
  /** 1 = the account of the demo store, which can't be changed. */
  IsDemo?: Flag
  /** 0 = an owner created the account for an employee, who can't open a store of their own with it. */
  MayOpenStore?: Flag
  /**
   * 1 = an owner created the account for an employee, who has left all stores since. The mobile number stays with the
   * account: to open a store of their own, the user first proves the number by resetting the password.
   */
  HasLeft?: Flag
}

export interface LoginResult {
  /** Empty if the account is blocked. */
  Token: string
  /** Null if no account has this WeChat identity yet. */
  User: User | null
}

/** A right of the user in the current store. */
export interface StoreAuth {
  /** 1 = manager, who has all rights. */
  StoreRoleID: number
  StoreBaseAuthID: number
}

interface Credentials {
  Mobile: string
  /** The MD5 digest in upper case. Only the passwords of new employees are sent as entered. */
  Password: string
}

export interface SignIn extends Credentials {
  /** The store that was open last; only if the app signs in automatically. */
  StoreID?: number
  /**
   * The user whose password the phone has stored; only if it signs in automatically. The mobile number may belong to another
   * person by now.
   */
  UserID?: number
}

export interface Registration extends Credentials {
  /** The id of the user who shared the link to the app: a number, or a text as in the link. */
  Referrer: number | string
  ReferrerStoreID: number | string
  /** Proves that the mobile number was verified. */
  GUID: string
  UserName: string
  /** Where the user heard of the app. */
  From: string
  AppletKey: string | 0
}

interface WeChatSignIn {
  /** WeChat's one-time sign-in code. */
  Code: string
  AppKey: string
}

export interface WeChatRegistration extends WeChatSignIn {
  WxName: string
  ImgPath: string
}

/** Binds the WeChat identity of the app to the account that is signed in. */
export interface WeChatLink {
  Code: string
  AppletKey: string
  WxNickName: string
}

/** Binds a WeChat identity that has no account yet to an existing account. */
export interface AccountBinding extends Credentials {
  /** The token from the WeChat sign-in, whose reply had no user. */
  AppletAccessToken: string
}

export interface PasswordReset extends Credentials {
  GUID: string
}

export interface MobileBinding {
  Mobile: string
  /** Proves that the mobile number was verified. */
  Guid: string
  Smscode: string
  PassWord: string
}

export interface PasswordChange {
  OldPassword: string
  NewPassword: string
}

export interface MobileChange {
  Guid: string
  UserID: number
  NewMobile: string
  OldMobile: string
  Password: string
}

export interface ImageCode {
  Guid: string
  /** The picture as Base64 JPEG. */
  Code: string
}

export interface ImageCodeCheck {
  Guid: string
  ImageCode: string
}

/** Sent as `Guid`, it requests a new image code. Any other `Guid` gets a new picture of its own code. */
export const NewImageCode = '00000000-0000-0000-0000-000000000000'

/** The purpose of a verification code: 1 = for a number without an account, 2 = for a number with one. */
export type SmsPurpose = 1 | 2

export interface SmsCodeCheck {
  /** The `Guid` of the image code that was entered correctly; absent if a mobile number is changed. */
  Guid?: string
  Mobile: string
  VerifyCode: string
}
