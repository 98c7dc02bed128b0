import type { ExtraFees, SalesOtherIncomeExpend } from '#model/sales.ts'
import { txt } from '#src/utils/txt.ts'

type FeesOf<Side extends 'Income' | 'Expend'> = Pick<ExtraFees, Extract<keyof ExtraFees, `${Side}${string}`>>

/** The fees that the customer pays on top of the goods, with their sum. */
export type IncomeFees = FeesOf<'Income'> & { otherIncomeAmount: number }

/** The fees that the store paid for the sale, with their sum. */
export type ExpendFees = FeesOf<'Expend'> & { otherExpendAmount: number }

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    otherIncome: IncomeFees
    otherExpend: ExpendFees
    /** The extra fees of a saved sale, while they are edited. */
    SalesOtherIncomeExpend: SalesOtherIncomeExpend
  }
}

/** The extra fees of a sale in the order in which they are entered: what the customer pays. */
export const incomeFees = txt([
  { name: '货运费', field: 'IncomeFreightCost' },
  { name: '材料费', field: 'IncomeMaterialsCost' },
  { name: '包装费', field: 'IncomePackCost' },
  { name: '安装费', field: 'IncomeInstallCost' },
  { name: '回收费', field: 'IncomeRecycleCost' },
  { name: '其他费', field: 'IncomeOtherCost' },
] as const)

/** And what the store paid for the sale. */
export const expendFees = txt([
  { name: '货运费', field: 'ExpendFreightCost' },
  { name: '材料费', field: 'ExpendMaterialsCost' },
  { name: '包装费', field: 'ExpendPackCost' },
  { name: '安装费', field: 'ExpendInstallCost' },
  { name: '其他费', field: 'ExpendOtherCost' },
] as const)
