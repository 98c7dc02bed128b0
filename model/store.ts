import type { Flag, PageQuery } from './reply.ts'
import type { Role } from './user.ts'

/** 0 = not selected, 1 = retail, 2 = wholesale, 3 = both. */
export type BusinessMode = 0 | 1 | 2 | 3

export interface Store {
  StoreID: number
  /** The number by which other stores find this one. */
  StoreNo: number
  /** The brand to which all stores of an owner belong; 0 = none. */
  GroupID: number
  ShopName: string
  /** 0 = not selected. */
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
  /** 1 = opens directly after sign-in. */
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
  /** The id of the user who shared the link to the app: a number, or a text as in the link. */
  Referrer: number | string
  ReferrerStoreID: number | string
  Platform: number
}

/** Another store of an owner who already has one. */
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

/** A brand to which all stores of an owner belong. */
export interface StoreGroup {
  GroupID: 0
  GroupName: string
  LogoPath: string
  Creater: number
  Creat: 0
  CreatStoreID: number
  DESC: string
}

/** Figures and settings that the home screen needs. */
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
  /** The number of text messages that the store can still send. */
  SMSCount: number
  /** 1 = prices that are entered manually in a sale or a reservation are saved as quotes for its customer. */
  AutoUpCustomerOffer: Flag
}

export interface StoreConfig {
  /** 1 = two-step stock: products leave and enter through stock-out and stock-in documents. */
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
  /** 1 for a province, otherwise the code of the province or city to which the area belongs. */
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
  /** In replies "1" = employed, "0" = former employee; in requests true or false. */
  IsValid: '1' | '0' | boolean
  /** Always empty in replies; in requests, empty = unchanged. */
  Password: string
  /** 1 = the store's owner created the account, and may change it. Other accounts can only be changed by their holders. */
  IsMade: Flag
}

export interface StoreRole {
  RoleID: number
  RoleName: string
}

export interface StaffInvitation {
  /** Always 1: the employee signs in with the mobile number. */
  Status: Flag
  Email: string
  /** As entered, not as a digest. */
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
  /** Unix seconds; 0 = the caller hasn't read it. */
  ReadTime?: number
  /** HTML; only in the reply for a single notice. */
  Content?: string
  UserName?: string
  OperatorID?: number
  OperatorName?: string
}

export interface StoreNotice {
  NoticeID: number
  Title: string
  /** HTML. Its tags may be escaped: `&lt;p&gt;` in place of `<p>`. */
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

/** A kind of automatic text message. */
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

/** An enquiry from somebody who wants software made for their shop. */
export interface DevelopmentEnquiry {
  ID: 0
  CustomerName: string
  Mobile: string
  Desc: string
  IndustryName: string
  Created: 0
}
