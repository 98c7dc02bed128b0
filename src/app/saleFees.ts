import { asWritten } from '#src/utils/written.ts'

/** The extra fees of a sale in the order in which they are entered: what the customer pays. */
export const incomeFees = asWritten([
  { name: '货运费', field: 'IncomeFreightCost' },
  { name: '材料费', field: 'IncomeMaterialsCost' },
  { name: '包装费', field: 'IncomePackCost' },
  { name: '安装费', field: 'IncomeInstallCost' },
  { name: '回收费', field: 'IncomeRecycleCost' },
  { name: '其他费', field: 'IncomeOtherCost' },
] as const)

/** And what the store paid for the sale. */
export const expendFees = asWritten([
  { name: '货运费', field: 'ExpendFreightCost' },
  { name: '材料费', field: 'ExpendMaterialsCost' },
  { name: '包装费', field: 'ExpendPackCost' },
  { name: '安装费', field: 'ExpendInstallCost' },
  { name: '其他费', field: 'ExpendOtherCost' },
] as const)
