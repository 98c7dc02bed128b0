import { Right } from '#model/rights.ts'
import { billingGroups, type ButtonTag, type Hover } from '#src/app/document/billingLinks.ts'
import { txt } from '#src/utils/txt.ts'

type May = (right: number) => boolean

const tabs: { hover: Hover, text: string, rights: number[] }[] = [
  { hover: 0, text: txt('销售'), rights: [Right.billSales] },
  { hover: 1, text: txt('采购'), rights: [Right.billPurchases] },
  { hover: 2, text: txt('收入'), rights: [Right.otherIncome] },
  { hover: 3, text: txt('支出'), rights: [Right.otherExpense] },
  { hover: 4, text: txt('订单'), rights: [Right.seeReservations, Right.reserve] },
]

export const allowedBillingTabs = (may: May) => tabs.filter(({ rights }) => rights.every(may))

/** The buttons of a tab that the user may use. Only sales and purchases have buttons. */
export const allowedButtons = (hover: Hover | undefined, may: May) =>
  billingGroups.flatMap(({ entries }) => entries.filter(entry => entry.hover === hover && may(entry.right)))

export const mayOpenKind = (may: May, { hover, tag }: { hover: Hover, tag?: ButtonTag }) =>
  allowedBillingTabs(may).some(tab => tab.hover === hover) && (!tag || allowedButtons(hover, may).some(button => button.tag === tag))

/** The tab that is open at first. Reservations are only opened if the user chooses them. */
export const firstTab = (may: May) => allowedBillingTabs(may).find(({ hover }) => hover !== 4)?.hover

export const firstButton = (hover: Hover | undefined, may: May): ButtonTag => allowedButtons(hover, may)[0]?.tag ?? 1
