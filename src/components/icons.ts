import {
  IconArmchair, IconBrandAlipay, IconBrandWechat, IconBriefcase, IconBuildingBank, IconBuildingStore, IconBuildingWarehouse, IconBulb,
  IconBus, IconCar, IconCash, IconChartBar, IconClipboardList, IconCoinYuan, IconCoins, IconCreditCard, IconDeviceMobile, IconDots,
  IconFileText, IconGift, IconHammer, IconHome, IconId, IconMapPin, IconMedicineSyrup, IconMoneybag, IconPackage, IconPackageExport,
  IconPackageImport, IconPercentage, IconPlus, IconPrinter, IconPuzzle, IconReceipt, IconReceiptRefund, IconSchool, IconShoppingCart,
  IconSpeakerphone, IconTool, IconToolsKitchen2, IconTruckDelivery, IconUser, IconUsers, IconWallet, type Icon,
} from '@tabler/icons-vue'

/**
 * Icons whose names come from data: for tab bars, menus, payment accounts, and items of income and expense. Any other icon
 * is imported where it is used.
 */
const icons = {
  // Tab bar
  'home': IconHome,
  'detail': IconFileText,
  'billing': IconPlus,
  'report': IconChartBar,
  'good': IconPackage,
  'personal': IconUser,

  // New documents
  'sales-order': IconPackageExport,
  'purchase-order': IconPackageImport,
  'income': IconMoneybag,
  'expenditure': IconReceipt,
  'advance-order': IconClipboardList,
  'assemble': IconPuzzle,
  'claim': IconReceiptRefund,

  // Reports
  'financial-statements': IconCoinYuan,
  'sales-report': IconChartBar,
  'purchase-report': IconShoppingCart,
  'membership-report': IconId,
  'warehouse-report': IconBuildingWarehouse,

  // Payment accounts
  'cash': IconCash,
  'bank': IconBuildingBank,
  'pos': IconCreditCard,
  'wechat': IconBrandWechat,
  'alipay': IconBrandAlipay,
  'account-currency': IconWallet,

  // Items of income and expense, by the number stored with them; 0 = the button "更多"
  'other-type-0': IconDots,
  'other-type-1': IconCoins,
  'other-type-2': IconTruckDelivery,
  'other-type-3': IconBuildingStore,
  'other-type-4': IconBulb,
  'other-type-5': IconUsers,
  'other-type-6': IconToolsKitchen2,
  'other-type-7': IconCar,
  'other-type-8': IconBus,
  'other-type-9': IconDeviceMobile,
  'other-type-10': IconPrinter,
  'other-type-11': IconSpeakerphone,
  'other-type-12': IconGift,
  'other-type-13': IconTool,
  'other-type-14': IconHammer,
  'other-type-15': IconPercentage,
  'other-type-16': IconArmchair,
  'other-type-17': IconMedicineSyrup,
  'other-type-18': IconSchool,
  'other-type-19': IconMapPin,
  'other-type-20': IconBriefcase,
  'other-type-21': IconPackage,
  'other-type-32': IconReceipt,
  'XSDD': IconClipboardList,
} satisfies Record<string, Icon>

const iconByName = new Map<string, Icon>(Object.entries(icons))

/** Returns an icon by its name in records and tables. Unknown names get the coins. */
export const iconOf = (name: string) => iconByName.get(name) ?? icons['other-type-1']

/** The icon of an income or expense item, by the number stored with it. */
export const incomeOrExpenseIcon = (iconNumber: string) => iconOf(`other-type-${iconNumber || 1}`)

const accountIcons: Partial<Record<number, keyof typeof icons>> = { 1: 'cash', 2: 'bank', 3: 'pos', 4: 'wechat', 5: 'alipay' }

/** The icon of a payment account, by its `AccountTypeID`. */
export const accountIcon = (type: number) => accountIcons[type] ?? 'account-currency'
