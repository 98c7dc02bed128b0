import { computed } from 'vue'
import { usePeriod, type Period, type QuickPeriod } from '#src/app/reports/period.ts'
import { onShow, usePage } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { serverNow } from '#src/utils/clock.ts'
import { dayFromToday, getAssignMonth, getMonthDays, type DateRange } from '#src/utils/dates.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The period whose button was pressed last on a report. */
    currentDateType: QuickPeriod
    /** The period that a report passes to the page that it opens. */
    dateInfo: DateRange & { dateType: Period['kind'] }
  }
}

interface PeriodRules {
  /** The period with which the report begins. Without one, it begins with that of the page before. */
  initialKind?: QuickPeriod
  /**
   * `true`: the report begins with the period that was pressed last, and stores each one that is pressed. `fromTheStart`: it
   * also stores the period with which it opens. `forOthers`: it stores what is pressed for other reports, but doesn't begin
   * with it itself.
   */
  remembers?: true | 'fromTheStart' | 'forOthers'
  /** When the user returns to the report after choosing days by hand, the period button that was pressed last is highlighted. */
  highlightsRemembered?: true
  /** Allows ranges of any length. */
  isEndless?: true
}

/** How the periods of the reports differ. */
const periodRules = {
  incomeAnalyze: { initialKind: 3, remembers: true },
  expenseAnalyze: { initialKind: 3, remembers: true },
  profitStat: { initialKind: 3, remembers: 'forOthers' },
  saleCount: { initialKind: 1, remembers: true, highlightsRemembered: true },
  purchaseCount: { initialKind: 3 },
  saleAchieveStat: { initialKind: 1, remembers: 'fromTheStart', highlightsRemembered: true },
  goodsCount: { initialKind: 3, remembers: true, highlightsRemembered: true },
  memberConsumptionStat: { initialKind: 3, remembers: true },
  memberChargeStat: { initialKind: 3, remembers: true },
  reportLossStat: { initialKind: 1, remembers: true, highlightsRemembered: true },

  saleAchieveDetail: {},
  reportDocuments: {},
  saleGoods: { isEndless: true },
  purchaseGoods: {},
  saleFlow: { isEndless: true },
  purchaseFlow: { isEndless: true },
} satisfies Record<string, PeriodRules>

export type ReportPageName = keyof typeof periodRules

const quickPeriods: readonly QuickPeriod[] = [1, 2, 3, 4]

/**
 * The days that the server is asked for. This month and this year are asked for up to the end of the month, so that
 * documents with a future date count in every report. Other periods are exactly what is shown.
 */
export const requestedDays = ({ kind, startDate, endDate }: Period): DateRange => {
  const [year, month] = endDate.split('-').map(Number) as [number, number]
  return { startDate, endDate: kind >= 3 ? `${endDate.slice(0, 8)}${getMonthDays(year, month - 1)}` : endDate }
}

/** The periods of the cards on the home screen, each of which opens a report. */
const homeCardPeriods: Partial<Record<string, () => Period>> = {
  today: () => ({ kind: 1, startDate: dayFromToday(0), endDate: dayFromToday(0) }),
  yesterday: () => ({ kind: -1, startDate: dayFromToday(-1), endDate: dayFromToday(-1) }),
  month: () => ({ kind: 3, ...getAssignMonth(serverNow()) }),
  premonth: () => ({ kind: -1, ...getAssignMonth(serverNow(), 2) }),
}

/** The period of a report, or of a page that a report opens. `periodRules` says how it begins. */
export const useReportPeriod = (name: ReportPageName, onChange: () => unknown) => {
  const rules: PeriodRules = periodRules[name]

  const cardPeriod = homeCardPeriods[usePage().options.dateType ?? '']?.()
  const { dateType, ...passedDays } = storage.get('dateInfo') ?? {}
  const rememberedPeriod = () => rules.remembers && rules.remembers !== 'forOthers' && quickPeriods.find(kind => kind === Number(storage.get('currentDateType')))

  const period = usePeriod(onChange, {
    initialKind: rememberedPeriod() || rules.initialKind,
    initialPeriod: cardPeriod ?? (rules.initialKind || !dateType ? undefined : { kind: dateType, startDate: '', endDate: '', ...passedDays }),
    isEndless: rules.isEndless,
  })
  if (rules.highlightsRemembered && !cardPeriod) onShow(() => { if (period.kind === -1) period.lit = rememberedPeriod() || undefined })

  if (rules.remembers === 'fromTheStart' && rules.initialKind) storage.set('currentDateType', rememberedPeriod() || rules.initialKind)

  const { choose } = period
  return Object.assign(period, {
    choose: (kind: QuickPeriod) => {
      if (rules.remembers) storage.set('currentDateType', kind)
      return choose(kind)
    },
    asked: () => requestedDays(period),
    /** The page that opens next begins with the same days. */
    passToNextPage: () => storage.set('dateInfo', { dateType: period.kind, startDate: period.startDate, endDate: period.endDate }),
  })
}

/** For pages that a report opens: the days of that report. A period such as "today" changes when a new day begins. */
export const useDaysFromReport = () => {
  const period = useReportPeriod('reportDocuments', () => {})
  return computed(() => period.asked())
}
