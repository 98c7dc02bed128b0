import type { AccountType } from '#model/finance.ts'
import { txt } from '#src/utils/txt.ts'

/** In the order in which the form offers them. */
export const accountType: { value: AccountType, text: string }[] = txt([
  { value: 1, text: '现金' },
  { value: 2, text: '银行存款' },
  { value: 3, text: 'POS收银账户' },
  { value: 4, text: '微信' },
  { value: 5, text: '支付宝' },
  { value: 6, text: '其他账户' },
])
