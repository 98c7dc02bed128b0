import { expect, test } from 'vitest'
import { transferRefusal } from './transfer.ts'

const cash = { SettleAccountID: 1, Balance: 400 }
const bank = { SettleAccountID: 2, Balance: 0 }

test.each([
  ['without a source account is refused', 1, undefined, bank, '请选择转出账户！'],
  ['without a target account is refused', 1, cash, undefined, '请选择转入账户！'],
  ['to the very same account is refused', 0, bank, bank, 'siml_转出转入相同'],
  ['from an empty account is refused', 0, bank, cash, '转出账户金额必须大于0！'],
  ['of 0 is refused', 0, cash, bank, '转账金额必须大于0！'],
  ['of more than the balance is refused', 400.01, cash, bank, '转出账号余额不足！'],
  ['of the whole balance is accepted', 400, cash, bank, undefined],
])('a money transfer %s', (_, Amount, from, target, refusal) => expect(transferRefusal(Amount, from, target)?.text).toBe(refusal))
