import { computed } from 'vue'
import { usePeriod, type Period, type QuickPeriod } from '#src/app/reports/period.ts'
import { onShow, usePage } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { serverNow } from '#src/utils/clock.ts'
import { fromToday, getAssignMonth, getMonthDays, type DateRange } from '#src/utils/dates.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The quick period that was chosen last on a report. */
    currentDateType: QuickPeriod
    /** The period of a report, for the page that it opens. */
    dateInfo: DateRange & { dateType: Period['kind'] }
  }
}

interface Ways {
  /** The period that the report begins with; without one, that of the page before. */
  first?: QuickPeriod
  /**
   * Reports that are marked so remember the quick period that was tapped last, and begin with it. One of them also remembers
   * that with which it opens; what is tapped on another is for the others only.
   */
  isKept?: true | 'fromTheStart' | 'forOthers'
  /** Whoever comes back to it after a range of his own sees the remembered one marked. */
  relights?: true
  /** Any range may be asked for, however long. */
  isEndless?: true
}

/** What the periods of the reports have of their own. */
const ways = {
  incomeAnalyze: { first: 3, isKept: true },
  expenseAnalyze: { first: 3, isKept: true },
  profitStat: { first: 3, isKept: 'forOthers' },
  saleCount: { first: 1, isKept: true, relights: true },
  purchaseCount: { first: 3 },
  saleAchieveStat: { first: 1, isKept: 'fromTheStart', relights: true },
  goodsCount: { first: 3, isKept: true, relights: true },
  memberConsumptionStat: { first: 3, isKept: true },
  memberChargeStat: { first: 3, isKept: true },
  reportLossStat: { first: 1, isKept: true, relights: true },

  saleAchieveDetail: {},
  reportDocuments: {},
  saleGoods: { isEndless: true },
  purchaseGoods: {},
  saleFlow: { isEndless: true },
  purchaseFlow: { isEndless: true },
} satisfies Record<string, Ways>

export type ReportPeriod = keyof typeof ways

const quick: readonly QuickPeriod[] = [1, 2, 3, 4]

/**
 * What the server is asked for: exactly the days that are shown. This month and this year are asked to their end, so that what is dated
 * ahead counts everywhere alike.
 */
export const askedDays = ({ kind, startDate, endDate }: Period): DateRange => {
  const [year, month] = endDate.split('-').map(Number) as [number, number]
  return { startDate, endDate: kind >= 3 ? `${endDate.slice(0, 8)}${getMonthDays(year, month - 1)}` : endDate }
}

/** The periods that the home screen's cards lead to. */
const cards: Partial<Record<string, () => Period>> = {
  today: () => ({ kind: 1, startDate: fromToday(0), endDate: fromToday(0) }),
  yesterday: () => ({ kind: -1, startDate: fromToday(-1), endDate: fromToday(-1) }),
  month: () => ({ kind: 3, ...getAssignMonth(serverNow()) }),
  premonth: () => ({ kind: -1, ...getAssignMonth(serverNow(), 2) }),
}

/** The period of a report, or of a page behind one, as `ways` has it. */
export const useReportPeriod = (name: ReportPeriod, changed: () => unknown) => {
  const own: Ways = ways[name]

  const card = cards[usePage().options.dateType ?? '']?.()
  const { dateType, ...handed } = storage.get('dateInfo') ?? {}
  const kept = () => own.isKept && own.isKept !== 'forOthers' && quick.find(kind => kind === Number(storage.get('currentDateType')))

  const period = usePeriod(changed, {
    kind: kept() || own.first,
    first: card ?? (own.first || !dateType ? undefined : { kind: dateType, startDate: '', endDate: '', ...handed }),
    isEndless: own.isEndless,
  })
  if (own.relights && !card) onShow(() => { if (period.kind === -1) period.lit = kept() || undefined })

  if (own.isKept === 'fromTheStart' && own.first) storage.set('currentDateType', kept() || own.first)

  const { choose } = period
  return Object.assign(period, {
    choose: (kind: QuickPeriod) => {
      if (own.isKept) storage.set('currentDateType', kind)
      return choose(kind)
    },
    asked: () => askedDays(period),
    /** Lets the page that opens next begin with the same days. */
    handOn: () => storage.set('dateInfo', { dateType: period.kind, startDate: period.startDate, endDate: period.endDate }),
  })
}

/** On a page behind a report, the days that this asked for; those of a quick period go on with the day. */
export const handedDays = () => {
  const period = useReportPeriod('reportDocuments', () => {})
  return computed(() => period.asked())
}
