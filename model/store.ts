import type { Flag, PageQuery } from './reply.ts'
import type { Role } from './user.ts'

/** 0 not chosen, 1 retail, 2 wholesale, 3 both. */
export type BusinessMode = 0 | 1 | 2 | 3

export interface Store {
  StoreID: number
  /** The number by which other stores find this one. */
  StoreNo: number
  /** The brand that joins an owner's stores; 0 = none. */
  GroupID: number
  ShopName: string
  /** 0 = none chosen. */
  IndustryID: number
  BusinessMode: BusinessMode
  Address: string
  Tel: string
  QQ: string
  Creator: number
  LogoPath?: string
  DeliveryMan?: string
  DeliveryMobile?: string
  /** Province, city, county and street, joined by commas. */
  DeliveryAddress?: string
}

export interface StoreListRow {
  StoreID: number
  ShopName: string
  StoreNo: number
  /** 0 = disabled. */
  Status: number
  /** 1 = entered directly after sign-in. */
  IsDefault: Flag
  Creator: number
  GroupID: number
}

export interface NewStore {
  StoreID: 0
  StoreNo: 0
  GroupID: 0
  ShopName: string
  IndustryID: number
  BusinessMode: BusinessMode
  Address: string
  Tel: string
  QQ: string
  Creator: number
  /** Travels as the share link gave it: a number or its text. */
  Referrer: number | string
  ReferrerStoreID: number | string
  Platform: number
}

/** A further store of an owner. */
export interface FurtherStore {
  Address: string
  BaseStoreID: 0
  BusinessMode: BusinessMode
  Created: string
  Creator: number
  GroupID: 0
  IndustryID: number
  LoadProduct: boolean
  LogoPath: string
  Platform: string
  QQ: string
  Referrer: 0
  ShopName: string
  StoreID: 0
  StoreNo: 0
  StoreType: 0
  Tel: string
}

/** The brand that joins an owner's stores. */
export interface StoreGroup {
  GroupID: 0
  GroupName: string
  LogoPath: string
  Creater: number
  Creat: 0
  CreatStoreID: number
  DESC: string
}

/** The summary that the home screen shows. */
export interface StoreSetting {
  StoreID: number
  ProductCount: number
  TotalCost: number
  StockCount: number
  CustomerCount: number
  CustomerDebt: number
  SupplierCount: number
  SupplierDebt: number
  ReserveOrderCount: number
  ReserveOrderTotalPrice: number
  /** SMS messages left. */
  SMSCount: number
  /** 1 = a sale updates the customer's quoted prices. */
  AutoUpCustomerOffer: Flag
}

export interface StoreConfig {
  /** 1 = goods leave and enter through stock-out and stock-in documents. */
  StockInOut: Flag
}

export interface StoreConfigItem {
  ConfigItem: keyof StoreConfig
  ConfigItemValue: Flag
}

export interface Industry {
  IndustryID: number
  IndustryName: string
}

export interface Area {
  Code: number
  /** 1 for a province, else the code of the province or city above. */
  ParentCode: number
  AreaName: string
}

export interface StoreUser {
  StoreUserID: number
  UserID: number
  StoreID: number
  UserName: string
  Mobile: string
  Email: string
  UserPic: string
  Role: Role
  RoleID: number
  RoleName: string
  /** Read as "1" employed or "0" left; written as true or false. */
  IsValid: '1' | '0' | boolean
  /** Always read as empty; when written, empty leaves it as it is. */
  Password: string
  /** 1 = the store's owner made the account, and may change it; any other is its holder's to change. */
  IsMade: Flag
}

export interface StoreRole {
  RoleID: number
  RoleName: string
}

export interface StaffInvitation {
  /** 1 signs in with the mobile number, 0 is a record only. */
  Status: Flag
  Email: string
  /** As typed, not its digest. */
  Password: string
  RoleID: number
  UserName: string
  Mobile: string
  IsValid: boolean
}

export interface SystemNotice {
  NoticeID: number
  Title: string
  /** Unix seconds. */
  Created: number
  /** Unix seconds; 0 = not read by this user. */
  ReadTime?: number
  /** HTML; only in a single notice. */
  Content?: string
  UserName?: string
  OperatorID?: number
  OperatorName?: string
}

export interface StoreNotice {
  NoticeID: number
  Title: string
  /** HTML with its signs written as entities. */
  Context: string
  /** YYYY-MM-DD hh:mm:ss */
  Created: string
  IsReading: Flag
  UserName?: string
  OperatorID?: number
}

export interface StoreNoticeQuery extends PageQuery {
  /** 0 = no limit. */
  StartDate: number
  EndDate: number
}

export interface SmsSetting {
  SmsWarningMobile: string
  SmsWarningCount: number
  StockWarningMobile01: string
  StockWarningMobile02: string
  BusinessOfDayMobile01: string
  BusinessOfDayMobile02: string
  WarningStatus: Flag
}

/** One kind of automatic SMS. */
export interface SmsType {
  /** -1 = not shown. */
  GroupID: number
  SysTypeName: string
  SmsModelContent: string
  Des: string
  SmsTypeSettingID: number
  Status: boolean
}

export interface SmsTypeSwitch {
  SmsTypeSettingID: number
  Status: boolean
}

/** Somebody who wants software made for his shop. */
export interface DevelopmentEnquiry {
  ID: 0
  CustomerName: string
  Mobile: string
  Desc: string
  IndustryName: string
  Created: 0
}
