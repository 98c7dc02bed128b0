import { computed } from 'vue'
import { rangeRefusal, usePeriod, type Period, type QuickPeriod } from '#src/app/reports/period.ts'
import { onShow, usePage } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { fromToday, getAssignMonth, getMonthDays, getThisWeek, transDate, type DateRange } from '#src/utils/dates.ts'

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
  /** 本年 counts months, and 本周 too where it began in the month before. */
  months?: 'year' | 'yearAndWeek'
  /** Days of several months stand for these months, whole. */
  isWhole?: true
  /** A month beside a day stands for its first or its last day. */
  isFilled?: true
  /** Any range may be asked for, however long. */
  isEndless?: true
}

/** What the periods of the reports have of their own. */
const ways = {
  incomeAnalyze: { first: 3, isKept: true },
  expenseAnalyze: { first: 3, isKept: true },
  profitStat: { first: 3, isKept: 'forOthers' },
  saleCount: { first: 1, isKept: true, relights: true, months: 'yearAndWeek', isWhole: true },
  purchaseCount: { first: 3, months: 'yearAndWeek', isWhole: true },
  saleAchieveStat: { first: 1, isKept: 'fromTheStart', relights: true },
  goodsCount: { first: 3, isKept: true, relights: true, months: 'yearAndWeek' },
  memberConsumptionStat: { first: 3, isKept: true },
  memberChargeStat: { first: 3, isKept: true },
  reportLossStat: { first: 1, isKept: true, relights: true },

  saleAchieveDetail: {},
  reportDocuments: {},
  saleGoods: { months: 'year', isFilled: true, isEndless: true },
  purchaseGoods: { months: 'year', isFilled: true },
  saleFlow: { isFilled: true, isEndless: true },
  purchaseFlow: { months: 'year', isFilled: true, isEndless: true },
} satisfies Record<string, Ways>

export type ReportPeriod = keyof typeof ways

const quick: readonly QuickPeriod[] = [1, 2, 3, 4]

const monthOf = (day: string) => day.slice(0, 7)
const isMonth = (text: string) => text.length === 7
const lastDay = (month: string) => `${month}-${getMonthDays(Number(month.slice(0, 4)), Number(month.slice(5)) - 1)}`

const monthsOf = ({ startDate, endDate }: DateRange): DateRange => ({ startDate: monthOf(startDate), endDate: monthOf(endDate) })
const yearInMonths = () => monthsOf({ startDate: `${transDate().slice(0, 4)}-01`, endDate: transDate() })
const weekInMonths = () => {
  const week = getThisWeek()
  return monthOf(week.startDate) === monthOf(week.endDate) ? week : monthsOf(week)
}

/** What the server is asked for. This month and this year are asked to their end, so that what is dated ahead counts everywhere alike. */
export const askedDays = ({ kind, startDate, endDate }: Period, { isWhole, isFilled }: Ways = {}): DateRange => {
  if (kind >= 3 && !isMonth(endDate)) return { startDate, endDate: lastDay(monthOf(endDate)) }
  if (isWhole && kind === -1 && monthOf(startDate) !== monthOf(endDate)) return monthsOf({ startDate, endDate })
  if (!isFilled || isMonth(startDate) === isMonth(endDate)) return { startDate, endDate }
  return { startDate: isMonth(startDate) ? `${startDate}-01` : startDate, endDate: isMonth(endDate) ? lastDay(endDate) : endDate }
}

/** The periods that the home screen's cards lead to. */
const cards: Partial<Record<string, () => Period>> = {
  today: () => ({ kind: 1, startDate: fromToday(0), endDate: fromToday(0) }),
  yesterday: () => ({ kind: -1, startDate: fromToday(-1), endDate: fromToday(-1) }),
  month: () => ({ kind: 3, ...getAssignMonth(new Date()) }),
  premonth: () => ({ kind: -1, ...getAssignMonth(new Date(), 2) }),
}

/** The period of a report, or of a page behind one, as `ways` has it. */
export const useReportPeriod = (name: ReportPeriod, changed: () => unknown) => {
  const own: Ways = ways[name]

  const refuse = (startDate: string, endDate: string) => {
    if (startDate > endDate) return rangeRefusal(startDate, endDate)
    const asked = askedDays({ kind: -1, startDate, endDate }, { isFilled: own.isFilled })
    return own.isEndless ? undefined : rangeRefusal(asked.startDate, asked.endDate)
  }

  const card = cards[usePage().options.dateType ?? '']?.()
  const { dateType, ...handed } = storage.get('dateInfo') ?? {}
  const kept = () => own.isKept && own.isKept !== 'forOthers' && quick.find(kind => kind === Number(storage.get('currentDateType')))

  const period = usePeriod(changed, {
    kind: kept() || own.first,
    first: card ?? (own.first || !dateType ? undefined : { kind: dateType, startDate: '', endDate: '', ...handed }),
    week: own.months === 'yearAndWeek' ? weekInMonths : undefined,
    year: own.months && yearInMonths,
    refuse,
    isMendable: own.months === 'yearAndWeek',
  })
  if (own.relights && !card) onShow(() => { if (period.kind === -1) period.lit = kept() || undefined })

  if (own.isKept === 'fromTheStart' && own.first) storage.set('currentDateType', kept() || own.first)

  const { choose } = period
  return Object.assign(period, {
    choose: (kind: QuickPeriod) => {
      if (own.isKept) storage.set('currentDateType', kind)
      return choose(kind)
    },
    asked: () => askedDays(period, own),
    /** Lets the page that opens next begin with the same days. */
    handOn: () => storage.set('dateInfo', { dateType: period.kind, startDate: period.startDate, endDate: period.endDate }),
  })
}

/** On a page behind a report, the days that this asked for; those of a quick period go on with the day. */
export const handedDays = () => {
  const period = useReportPeriod('reportDocuments', () => {})
  return computed(() => period.asked())
}
