import { expect, test } from 'vitest'
import type { MemberSetting } from '#model/member.ts'
import type { Returnable } from '#model/returns.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { seededRandom } from '#model/seededRandom.fake.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer, WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import {
  amountDue, withoutMemberEntries, paidAmount, spreadTotalOverUnpricedLines, withTypedCardPayment, withFees,
  withTypedMoney, withItemsAtTypedOrCustomerRate, withLines, withItemsAtCustomerRate, withPointsSwitch, withRate, withReceivable,
} from './amounts.ts'
import { returnRefusal, salePaymentRefusal, saleRefusal } from './refusals.ts'
import { newGoodsForm, type BillLine, type GoodsForm } from './forms.ts'
import { applyTypedChange } from './lines.ts'
import { toFeeRecord, salesOrderInfo } from './sale/saleRecords.ts'
import { saleTerms } from './sale/saleView.ts'
import { editedSalesOrderInfo, editedSaleRefusal, saleFormFromStored } from './sale/savedSale.ts'
import { hasMemberDiscount, memberLevelDiscountRate, type Terms } from './terms.ts'

/** The form that the test fills in, with its customer and the store's settings. */
interface Bill {
  form: GoodsForm
  customer: ChosenCustomer
  memberSetting: MemberSetting
  defaultReceive: boolean
  deposit?: number
  /** The saved sale or return that is being edited. */
  stored?: SalesOrderInfo
  isReturn: boolean
  /** What money should pay: this amount, or all that is left. `initial` is the value from before anything was entered. */
  agreed: number | 'all'
  initial: number | 'all'
}

const customers: ChosenCustomer[] = [
  { CustomerID: 5, Name: '赵敏', CustomerType: 0, MemberLevel: 1, CardBalance: 500, MemberPoints: 3000 },
  { CustomerID: 6, Name: '钱多多', CustomerType: 0, MemberLevel: 3, CardBalance: 40, MemberPoints: 70 },
  { CustomerID: 7, Name: '张记小卖部', CustomerType: 1, MemberLevel: 0 },
  WalkInRetailCustomer,
]
const memberSetting: MemberSetting = {
  MemberSettingID: 1, StoreID: 1, DiscountLevel1: 9.8, DiscountLevel2: 9.5, DiscountLevel3: 9,
  ISDiscount: true, ISPoint: true, Point: 1, PointPay: 10, PointMax: 5000,
}
const choices = { OperatorID: 1, WarehouseID: 0, SettleAccountID: 1 }

const termsOf = ({ form, customer, memberSetting, defaultReceive, deposit, stored, isReturn }: Bill): Terms => stored
  ? saleTerms({ isReturn, stored, saleShipment: form, customer, memberSetting, SettleAccountID: 1, relevancePayOrder: [] })
  : { customer, memberSetting, isReturn, deposit, defaultReceive }

const amountsOf = ({ amountReceivable, EarnestPay = 0, deductibleAmount, pointDebit, memberDebit, realIncome, Point }: GoodsForm) =>
  ({ amountReceivable, EarnestPay, deductibleAmount, pointDebit, memberDebit, realIncome, Point })

const leftInMoney = (form: GoodsForm, { deposit }: Terms) =>
  deposit === undefined ? sum([amountDue(form), -form.deductibleAmount, -form.memberDebit]) : amountDue(form)

const refusalOf = ({ form, stored, isReturn }: Bill, terms: Terms) => {
  if (isReturn) return returnRefusal(form, terms)
  return stored ? editedSaleRefusal(stored, form, terms) : saleRefusal(form, terms) ?? salePaymentRefusal(form, terms)
}

/** Does what the server does when a sale or return is saved, also to the customer's card and points, and opens the saved document. */
const save = (bill: Bill): Bill => {
  const { form, customer, stored, isReturn } = bill
  const terms = termsOf(bill)
  if (refusalOf(bill, terms)) return bill
  const sent = stored
    ? editedSalesOrderInfo(stored, form, { customer, ...choices }, isReturn)
    : salesOrderInfo(form, { customer, ...choices }, isReturn)
  const next: SalesOrderInfo = {
    ...sent,
    SalesOrder: {
      ...sent.SalesOrder,
      OrderID: 1,
      Point: Math.abs(sent.SalesOrder.Point),
      ReserveOrderID: terms.deposit === undefined ? 0 : 9,
    },
    SaleOrderProducts: sent.SaleOrderProducts
      .filter(({ Amount }) => Amount)
      .map((line, index) => ({ ...line, OrderProductID: 100 + index })),
    Returnable: form.returnable,
  }
  const { CardPay, Point, PointPay } = next.SalesOrder
  const customerBefore = terms.customer ?? customer
  const sign = isReturn ? -1 : 1
  const customerAfter = {
    ...customerBefore,
    CardBalance: sum([customerBefore.CardBalance, -sign * CardPay]),
    MemberPoints: sum([customerBefore.MemberPoints, sign * Point, -sign * PointPay]),
  }
  const reopened = saleFormFromStored(next, [], [], isReturn)
  expect(amountsOf(reopened), 'what is saved is what was shown').toEqual(amountsOf(form))
  const agreed = paidAmount(form) && leftInMoney(form, terms) === form.realIncome ? 'all' : form.realIncome
  return { ...bill, stored: next, customer: isStoredCustomer(customer) ? customerAfter : customer, form: reopened, agreed, initial: agreed }
}

const giveBack = (bill: Bill): Bill => {
  const { stored } = bill
  if (!stored || bill.isReturn) return bill
  const {
    TotalPrice, TotalPriceFinal, Pay, EarnestPay = 0, CardPay, PointPay, PointTransPrice, Point, SalesOtherIncome = 0,
  } = stored.SalesOrder
  const returnable: Returnable = {
    Lines: stored.SaleOrderProducts.map(line => ({ ...line, SoldAmount: line.Amount })),
    TotalPrice,
    TotalPriceFinal,
    Fees: SalesOtherIncome,
    Pay: sum([Pay, EarnestPay]),
    CardPay, PointPay, PointTransPrice, Point,
  }
  const next: Bill = { ...bill, isReturn: true, stored: undefined, deposit: undefined, agreed: 'all' }
  const { items } = saleFormFromStored(stored, [], [])
  return { ...next, form: withItemsAtCustomerRate({ ...newGoodsForm(), returnable }, items, termsOf(next)) }
}

/** Types a number digit by digit: the form calculates again after each key. */
const typeDigits = (figure: number, form: GoodsForm, change: (form: GoodsForm, figure: number) => GoodsForm) => {
  const keys = String(figure)
  const typed = [...keys].reduce((now, _, index) => change(now, Number(keys.slice(0, index + 1))), form)
  expect(amountsOf(typed), 'typing digit by digit gives the same amounts as typing all at once').toEqual(amountsOf(change(form, figure)))
  return typed
}

/** Makes a step of the test from a change to the form. `figure`, from 0 to 1, decides what is entered or chosen. */
const formStep = (act: (form: GoodsForm, terms: Terms, figure: number) => GoodsForm) =>
  (bill: Bill, figure: number): Bill => ({ ...bill, form: act(bill.form, termsOf(bill), figure) })
const upTo = (max: number, figure: number) => Math.trunc(max * figure * 10) / 10
const lineStep = (change: (figure: number) => Partial<BillLine>) => formStep(({ items, ...form }, terms, figure) =>
  withLines(
    { ...form, items },
    items.map((line, index) => index === Math.floor(figure * 97) % items.length ? applyTypedChange(line, change(figure)) : line),
    terms,
  ))

const steps: Record<string, (bill: Bill, figure: number) => Bill> = {
  goods: formStep((form, terms, figure) => {
    const line: BillLine = {
      ProductID: 1 + form.items.length, ProductName: '大米', ProductPic: '', BarCode: '', Spec: '', UnitID: 1,
      count: 1, price: upTo(200, figure), goodsMoney: upTo(200, figure),
    }
    const isFixed = terms.isReturn || terms.deposit !== undefined && form.items.length
    return isFixed ? form : withItemsAtCustomerRate(form, [...form.items, line], terms)
  }),
  count: lineStep(figure => ({ count: 1 + Math.floor(figure * 4) })),
  price: lineStep(figure => ({ price: figure < 0.1 ? 0 : upTo(200, figure) })),
  strike: (bill, figure) => {
    const { form } = formStep((form, terms) =>
      withLines(form, form.items.toSpliced(Math.floor(figure * form.items.length), 1), terms))(bill, figure)
    return { ...bill, form, agreed: form.items.length ? bill.agreed : bill.initial }
  },
  rate: formStep((form, terms, figure) => typeDigits(50 + upTo(50, figure), form, (now, rate) => rate ? withRate(now, rate, terms) : now)),
  sum: formStep(
    (form, terms, figure) =>
      spreadTotalOverUnpricedLines(typeDigits(upTo(300, figure), form, (now, sum) => withReceivable(now, sum, terms)), terms),
  ),
  money: (bill, figure) => {
    const terms = termsOf(bill)
    if (terms.defaultReceive) return bill
    const left = leftInMoney(bill.form, terms)
    const typed = figure < 0.2 ? 0 : figure > 0.7 ? left : twoDecimal(left * figure)
    // Entering 0 while nothing is due doesn't count as input.
    const agreed = typed !== left ? typed : typed ? 'all' : bill.initial
    return { ...bill, form: typeDigits(typed, bill.form, (now, sum) => withTypedMoney(now, sum, terms)), agreed }
  },
  card: formStep((form, terms, figure) => {
    const left = sum([amountDue(form), -form.deductibleAmount, terms.deposit === undefined ? 0 : -form.realIncome])
    const typed = upTo(Math.min(terms.customer?.CardBalance ?? 0, left), figure)
    return hasMemberDiscount(terms) && !terms.isReturn
      ? typeDigits(typed, form, (now, card) => withTypedCardPayment(now, card, terms))
      : form
  }),
  points: formStep((form, terms, figure) => terms.isReturn ? form : withPointsSwitch(form, figure < 0.5, terms)),
  fees: formStep((form, terms, figure) => terms.isReturn
    ? form
    : withFees(form, { otherIncome: { ...toFeeRecord({}), otherIncomeAmount: upTo(20, figure) } }, terms)),
  customer: (bill, figure) => {
    const customer = customers[Math.floor(figure * customers.length)]
    if (!customer || bill.isReturn || bill.deposit !== undefined || customer.CustomerID === bill.customer.CustomerID) return bill
    const next = { ...bill, customer, form: withoutMemberEntries(bill.form) }
    return { ...next, form: withItemsAtTypedOrCustomerRate(next.form, next.form.items, termsOf(next)) }
  },
  terms: (bill, figure) => {
    const changed = [
      { ISDiscount: !bill.memberSetting.ISDiscount },
      { ISPoint: !bill.memberSetting.ISPoint },
      { Point: 2 },
      { PointPay: 5 },
      { PointMax: 20 },
    ][Math.floor(figure * 5)]
    const next = { ...bill, memberSetting: { ...bill.memberSetting, ...changed } }
    return { ...next, form: (bill.stored ? withLines : withItemsAtTypedOrCustomerRate)(bill.form, bill.form.items, termsOf(next)) }
  },
  receiveNothing: (bill, figure) => {
    if (bill.stored || bill.deposit !== undefined) return bill
    const next = { ...bill, defaultReceive: figure < 0.5 }
    return { ...next, form: withLines(bill.form, bill.form.items, termsOf(next)) }
  },
  save,
  giveBack,
}

type StepList = [step: string, figure: number][]

/** Rules that must hold after every step, whatever came before. */
const checkRules = (bill: Bill) => {
  const { form, agreed } = bill
  const terms = termsOf(bill)
  const { items, totalAmount, discountRate, amountReceivable } = form
  expect(totalAmount, 'lines add up').toBe(sum(items.map(({ price, count }) => twoDecimal(price * count))))
  if (totalAmount) expect(amountReceivable, 'the rate leads to what is due').toBe(twoDecimal(totalAmount * discountRate / 100))
  for (const [name, amount] of Object.entries(amountsOf(form))) {
    expect([name, amount], 'amounts have cents and no sign').toEqual([name, Math.abs(twoDecimal(amount))])
  }
  expect(paidAmount(form) - (form.EarnestPay ?? 0), 'no more is paid than is due').toBeLessThanOrEqual(amountDue(form) + 1e-9)
  expect(amountsOf(withLines(form, items, terms)), 'a remark changes nothing').toEqual(amountsOf(form))
  // The next rules don't hold for returns: a manual rate leaves the points to take back, but a changed quantity calculates them again.
  if (terms.isReturn) return
  const twice = withLines(form, items.map(line => applyTypedChange(line, { count: line.count * 2 })), terms)
  expect(amountsOf(withLines(twice, items, terms)), 'doubled quantities that are set back change nothing').toEqual(amountsOf(form))
  if (terms.deposit !== undefined) return
  const left = leftInMoney(form, terms)
  expect(form.realIncome, 'money pays the agreed amount, or all that is left').toBe(terms.defaultReceive ? 0 : agreed === 'all' ? left : Math.min(agreed, left))
}

const runSteps = (list: StepList, deposit?: number) => {
  let bill: Bill = {
    form: newGoodsForm(), customer: customers[0] ?? WalkInRetailCustomer, memberSetting,
    defaultReceive: false, deposit, isReturn: false, agreed: 'all', initial: 'all',
  }
  bill.form.memberDiscountRate = memberLevelDiscountRate(termsOf(bill))
  for (const [step, figure] of list) {
    // On an empty form, the user can only add products.
    if (bill.form.items.length || step === 'goods') bill = steps[step]?.(bill, figure) ?? bill
    checkRules(bill)
  }
}

/** Runs the steps and returns the error of the first broken rule, if any. */
const findError = (list: StepList, deposit?: number) => {
  try {
    runSteps(list, deposit)
    return undefined
  } catch (fault) {
    return fault instanceof Error ? fault : new Error(String(fault))
  }
}

/** Leaves out steps while the same rule still breaks, so that the error names only those that matter. */
const shorten = (list: StepList, deposit: number | undefined, fault: Error): StepList => {
  const [name] = fault.message.split(':')
  const shorter = list.map((_, index) => list.toSpliced(index, 1)).find(each => findError(each, deposit)?.message.split(':')[0] === name)
  return shorter ? shorten(shorter, deposit, fault) : list
}

test('a sale or return keeps what was entered, and its amounts add up, whatever is entered and chosen in any order', () => {
  stubLocalStorage()
  storage.set('isMaster', true)
  const random = seededRandom(7)
  const names = Object.keys(steps)
  for (let turn = 0; turn < 1000; turn++) {
    const deposit = turn % 4 ? undefined : upTo(100, random())
    const list: StepList = Array.from({ length: 10 }, () =>
      [names[Math.floor(random() * names.length)] ?? 'goods', Math.round(random() * 100) / 100])
    list.unshift(['goods', 0.5])
    const fault = findError(list, deposit)
    if (!fault) continue
    const short = shorten(list, deposit, fault)
    const shortFault = findError(short, deposit) ?? fault
    const walked = short.map(step => step.join(' ')).join(', ')
    shortFault.message = `${walked}${deposit === undefined ? '' : ` (deposit ${deposit})`}: ${shortFault.message}`
    throw shortFault
  }
})
