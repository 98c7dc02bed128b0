import type { Flag } from './reply.ts'

/** 1 is the owner of the current store, 2 its staff. */
export type Role = 1 | 2

export interface User {
  UserID: number
  UserName: string
  /** Empty for an account that was made through WeChat and has no number yet. */
  Mobile: string
  Role: Role
  /** The current store; 0 = none yet. */
  StoreID: number
  ShopName: string
  /** The mark of the store's present data: each deletion of them gives it another one. */
  Book?: string
  /** 0 = no store was chosen to be entered directly after sign-in. */
  IsDefault: Flag
  /** How the home screen shows: 1 dashboard, 2 grid. */
  DefaultHome: 1 | 2
  /** The chosen grid items, such as "1,4,10". */
  HomePage: string
  /** The avatar's stored path or address. */
  UserPic: string
  WxNickName: string
  /** The WeChat identity of the phone app; empty = not bound. */
  WxAppOpenID: string
  WxOpenID?: string
  /** 0 = closed to this user. */
  LoginStatus?: number
  /** 1 = the account of the demo store, which stays as it is. */
  IsDemo?: Flag
  /** 0 = an owner made the account for his staff: no first store is opened in it. */
  MayOpenStore?: Flag
  /** 1 = it is such an account, and every store that its holder worked in has marked him as having left: the number stays his. */
  HasLeft?: Flag
}

export interface LoginResult {
  /** Empty for a stopped account. */
  Token: string
  /** Null when the WeChat identity has no account yet. */
  User: User | null
}

/** One permission of the user in the current store. */
export interface StoreAuth {
  /** 1 = master, who passes every permission test. */
  StoreRoleID: number
  StoreBaseAuthID: number
}

interface Credentials {
  Mobile: string
  /** The upper-case MD5 digest, as everywhere but for new staff. */
  Password: string
}

export interface SignIn extends Credentials {
  /** The store that the phone had open last, where it signs in by itself. */
  StoreID?: number
  /** Whose password the phone remembers, where it signs in by itself: his number may be another person's by now. */
  UserID?: number
}

export interface Registration extends Credentials {
  /** Travels as the share link gave it: a number or its text. */
  Referrer: number | string
  ReferrerStoreID: number | string
  /** The proof that the number was verified. */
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

/** Binds a WeChat identity without an account to one that exists. */
export interface AccountBinding extends Credentials {
  /** The token that the WeChat sign-in answered without a user. */
  AppletAccessToken: string
}

export interface PasswordReset extends Credentials {
  GUID: string
}

export interface MobileBinding {
  Mobile: string
  /** The proof that the number was verified. */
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

/** Asks for a new image code in place of a fresh picture of the current one. */
export const NewImageCode = '00000000-0000-0000-0000-000000000000'

/** What an SMS code is for: 1 a number that must be new, 2 a number with an account. */
export type SmsPurpose = 1 | 2

export interface SmsCodeCheck {
  /** Of the image code that was passed; absent for a change of mobile. */
  Guid?: string
  Mobile: string
  VerifyCode: string
}
