import type { ExtraFees, SalesOtherIncomeExpend } from '#model/sales.ts'
import { txt } from '#src/utils/txt.ts'

type FeesOf<Side extends 'Income' | 'Expend'> = Pick<ExtraFees, Extract<keyof ExtraFees, `${Side}${string}`>>

/** Fees that the customer pays in addition to the products, with their sum. */
export type IncomeFees = FeesOf<'Income'> & { otherIncomeAmount: number }

/** Costs that the store pays for a sale, with their sum. */
export type ExpendFees = FeesOf<'Expend'> & { otherExpendAmount: number }

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    otherIncome: IncomeFees
    otherExpend: ExpendFees
    /** The extra fees of a saved sale, while they are edited. */
    SalesOtherIncomeExpend: SalesOtherIncomeExpend
  }
}

/** Fees that the customer pays in addition to the products, in the order in which their page shows them. */
export const incomeFees = txt([
  { name: '货运费', field: 'IncomeFreightCost' },
  { name: '材料费', field: 'IncomeMaterialsCost' },
  { name: '包装费', field: 'IncomePackCost' },
  { name: '安装费', field: 'IncomeInstallCost' },
  { name: '回收费', field: 'IncomeRecycleCost' },
  { name: '其他费', field: 'IncomeOtherCost' },
] as const)

/** Costs that the store pays for a sale, in the order in which their page shows them. */
export const expendFees = txt([
  { name: '货运费', field: 'ExpendFreightCost' },
  { name: '材料费', field: 'ExpendMaterialsCost' },
  { name: '包装费', field: 'ExpendPackCost' },
  { name: '安装费', field: 'ExpendInstallCost' },
  { name: '其他费', field: 'ExpendOtherCost' },
] as const)
