import { computed } from 'vue'
import { usePeriod, type Period, type QuickPeriod } from '#src/app/reports/period.ts'
import { onShow, usePage } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { serverNow } from '#src/utils/clock.ts'
import { dayFromToday, getAssignMonth, getMonthDays, type DateRange } from '#src/utils/dates.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The quick period that was chosen last on a report. */
    currentDateType: QuickPeriod
    /** The period of a report, for the page that it opens. */
    dateInfo: DateRange & { dateType: Period['kind'] }
  }
}

interface PeriodRules {
  /** The period that the report begins with; without one, that of the page before. */
  first?: QuickPeriod
  /**
   * Reports that are marked so remember the quick period that was tapped last, and begin with it. One of them also remembers
   * that with which it opens; what is tapped on another is for the others only.
   */
  remembers?: true | 'fromTheStart' | 'forOthers'
  /** Whoever comes back to it after a range of his own sees the remembered one marked. */
  marksRemembered?: true
  /** Any range may be asked for, however long. */
  isEndless?: true
}

/** What the periods of the reports have of their own. */
const periodRules = {
  incomeAnalyze: { first: 3, remembers: true },
  expenseAnalyze: { first: 3, remembers: true },
  profitStat: { first: 3, remembers: 'forOthers' },
  saleCount: { first: 1, remembers: true, marksRemembered: true },
  purchaseCount: { first: 3 },
  saleAchieveStat: { first: 1, remembers: 'fromTheStart', marksRemembered: true },
  goodsCount: { first: 3, remembers: true, marksRemembered: true },
  memberConsumptionStat: { first: 3, remembers: true },
  memberChargeStat: { first: 3, remembers: true },
  reportLossStat: { first: 1, remembers: true, marksRemembered: true },

  saleAchieveDetail: {},
  reportDocuments: {},
  saleGoods: { isEndless: true },
  purchaseGoods: {},
  saleFlow: { isEndless: true },
  purchaseFlow: { isEndless: true },
} satisfies Record<string, PeriodRules>

export type ReportPageName = keyof typeof periodRules

const quick: readonly QuickPeriod[] = [1, 2, 3, 4]

/**
 * What the server is asked for: exactly the days that are shown. This month and this year are asked to their end, so that what is dated
 * ahead counts everywhere alike.
 */
export const requestedDays = ({ kind, startDate, endDate }: Period): DateRange => {
  const [year, month] = endDate.split('-').map(Number) as [number, number]
  return { startDate, endDate: kind >= 3 ? `${endDate.slice(0, 8)}${getMonthDays(year, month - 1)}` : endDate }
}

/** The periods that the home screen's cards lead to. */
const homeCardPeriods: Partial<Record<string, () => Period>> = {
  today: () => ({ kind: 1, startDate: dayFromToday(0), endDate: dayFromToday(0) }),
  yesterday: () => ({ kind: -1, startDate: dayFromToday(-1), endDate: dayFromToday(-1) }),
  month: () => ({ kind: 3, ...getAssignMonth(serverNow()) }),
  premonth: () => ({ kind: -1, ...getAssignMonth(serverNow(), 2) }),
}

/** The period of a report, or of a page behind a report, by its `periodRules`. */
export const useReportPeriod = (name: ReportPageName, onChange: () => unknown) => {
  const rules: PeriodRules = periodRules[name]

  const card = homeCardPeriods[usePage().options.dateType ?? '']?.()
  const { dateType, ...handed } = storage.get('dateInfo') ?? {}
  const rememberedPeriod = () => rules.remembers && rules.remembers !== 'forOthers' && quick.find(kind => kind === Number(storage.get('currentDateType')))

  const period = usePeriod(onChange, {
    kind: rememberedPeriod() || rules.first,
    first: card ?? (rules.first || !dateType ? undefined : { kind: dateType, startDate: '', endDate: '', ...handed }),
    isEndless: rules.isEndless,
  })
  if (rules.marksRemembered && !card) onShow(() => { if (period.kind === -1) period.lit = rememberedPeriod() || undefined })

  if (rules.remembers === 'fromTheStart' && rules.first) storage.set('currentDateType', rememberedPeriod() || rules.first)

  const { choose } = period
  return Object.assign(period, {
    choose: (kind: QuickPeriod) => {
      if (rules.remembers) storage.set('currentDateType', kind)
      return choose(kind)
    },
    asked: () => requestedDays(period),
    /** Lets the page that opens next begin with the same days. */
    passToNextPage: () => storage.set('dateInfo', { dateType: period.kind, startDate: period.startDate, endDate: period.endDate }),
  })
}

/** On a page behind a report, the days that this asked for; those of a quick period go on with the day. */
export const useReportDays = () => {
  const period = useReportPeriod('reportDocuments', () => {})
  return computed(() => period.asked())
}
