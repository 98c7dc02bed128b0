import { expect, test } from 'vitest'
import { transferRefusal } from './transfer.ts'

const cash = { SettleAccountID: 1, Balance: 400 }
const bank = { SettleAccountID: 2, Balance: 0 }

test.each([
  [1, undefined, bank, '请选择转出账户！'],
  [1, cash, undefined, '请选择转入账户！'],
  [0, bank, bank, 'siml_转出转入相同'],
  [0, bank, cash, '转出账户金额必须大于0！'],
  [0, cash, bank, '转账金额必须大于0！'],
  [400.01, cash, bank, '转出账号余额不足！'],
  [400, cash, bank, undefined],
])('%d from %o to %o', (Amount, from, target, refusal) => expect(transferRefusal(Amount, from, target)?.text).toBe(refusal))
