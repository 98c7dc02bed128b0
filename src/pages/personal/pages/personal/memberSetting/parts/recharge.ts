import type { MemberRecharge } from '#model/member.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { decimalCount } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

export type Operation = 'recharge' | 'refund'

export const operations = txt({
  recharge: { title: '会员充值', name: '充值', money: '充值金额', points: '赠送积分', done: '充值成功', failed: '充值失败' },
  refund: { title: '会员退款', name: '退款', money: '退款金额', points: '扣减积分', done: '退款成功', failed: '退款失败' },
})

/** The entered values. They have no minus sign, even if `operation` is a refund. */
export interface RechargeForm {
  operation: Operation
  customer?: ChosenCustomer
  Pay?: number
  GrantMoney?: number
  GrantPoints?: number
  /** The member of the last request, with the balance from before it. If the reply got lost, the balance may have changed. */
  sent?: ChosenCustomer
}

/** Empty amounts for the next recharge of the same member. */
export const blankAmounts = () => ({ Pay: undefined, GrantMoney: undefined, GrantPoints: undefined, sent: undefined })

export const rechargeRefusal = ({ Pay = 0 }: RechargeForm, settleAccountID?: number) => {
  if (!settleAccountID) return txt('请选择账户')
  if (!Pay) return txt('请输入正确的金额！')
  return decimalCount(Pay) > 2 ? txt('输入的金额最多保留两位小数！') : undefined
}

/** Whether a refund is higher than the card's balance that the phone knows. */
export const isOverdrawn = ({ operation, customer, Pay = 0 }: RechargeForm) => operation === 'refund' && (customer?.CardBalance ?? 0) < Pay

/** A refund has a negative `Pay`. `MayOverdraw` is sent only after the user has confirmed that the refund exceeds the balance. */
export const toRechargeRequest = (form: RechargeForm, settleAccountID: number): MemberRecharge => {
  const { operation, customer, Pay = 0, GrantMoney = 0, GrantPoints = 0 } = form
  const isRefund = operation === 'refund'
  return {
    PayType: settleAccountID,
    Pay: isRefund ? -Pay : Pay,
    GrantMoney,
    GrantPoints: isRefund ? -GrantPoints : GrantPoints,
    CustomerID: customer?.CustomerID ?? 0,
    MayOverdraw: isOverdrawn(form),
  }
}
