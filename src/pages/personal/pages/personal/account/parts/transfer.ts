import type { SettleAccount } from '#model/finance.ts'
import type { Refusal } from '#src/app/document/refusals.ts'
import { txt } from '#src/utils/txt.ts'

type Account = Pick<SettleAccount, 'SettleAccountID' | 'Balance'>

/** Why money can't be transferred, judged by the balances that the phone knows. */
export const transferRefusal = (Amount: number, from?: Account, target?: Account): Refusal | undefined => {
  if (!from) return { text: txt('请选择转出账户！') }
  if (!target) return { text: txt('请选择转入账户！') }
  if (from.SettleAccountID === target.SettleAccountID) return { text: txt('siml_转出转入相同') }
  const { Balance = 0 } = from
  if (Balance <= 0) return { text: txt('转出账户金额必须大于0！'), mayBeOutdated: true }
  if (Amount <= 0) return { text: txt('转账金额必须大于0！') }
  return Balance < Amount ? { text: txt('转出账号余额不足！'), mayBeOutdated: true } : undefined
}
