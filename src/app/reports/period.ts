import { useNotice } from '#src/app/formSubmit.ts'
import { fillTxt, translateTxt } from '#src/app/language.ts'
import { usePageState } from '#src/runtime/pages.ts'
import { onNewDay } from '#src/runtime/today.ts'
import { serverNow } from '#src/utils/clock.ts'
import { checkDate, getAssignMonth, getThisWeek, transDate, type DateRange } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

/** 1 = 本日 (today), 2 = 本周 (this week), 3 = 本月 (this month), 4 = 本年 (this year), -1 = other days, chosen by hand. */
type PeriodKind = 1 | 2 | 3 | 4 | -1

export interface Period extends DateRange {
  kind: PeriodKind
  /** The button that is highlighted, if it isn't that of `kind`. */
  lit?: QuickPeriod
}

const yearSoFar = (): DateRange => ({ startDate: `${transDate().slice(0, 4)}-01-01`, endDate: transDate() })

/** The notice if a range ends before it begins. */
const reversedRangeRefusal = (startDate: string, endDate: string) => startDate > endDate ? translateTxt('开始时间不能大于结束时间') : undefined

/** The notice if a range ends before it begins, or is too long for the server. */
export const rangeRefusal = (startDate: string, endDate: string) => {
  const refusal = checkDate(startDate, endDate)
  return reversedRangeRefusal(startDate, endDate) ?? (refusal ? fillTxt('{}本次查询取消！', translateTxt(refusal)) : undefined)
}

/** A period that has its own button. */
export type QuickPeriod = Exclude<PeriodKind, -1>

interface PeriodOptions {
  /** The period with which the page begins. */
  initialKind?: QuickPeriod
  /** The days with which the page begins, if they aren't those of `initialKind`. */
  initialPeriod?: Period
  /** The days of 本年 (this year), if they aren't the year up to today. */
  year?: () => DateRange
  /** The button that is highlighted while the days are chosen by hand. */
  highlightedByHand?: QuickPeriod
  /** Allows ranges of any length. */
  isEndless?: boolean
}

/**
 * The days that a list or a report covers. `onChange` reads the list or report again, unless the new range is refused.
 * A range that is too long stays on the screen, so that the user can correct its other end.
 */
export const usePeriod = (onChange: (period: Period) => unknown, options: PeriodOptions = {}) => {
  const { initialKind: kind = 3, year = yearSoFar, isEndless } = options
  const refuse = isEndless ? reversedRangeRefusal : rangeRefusal
  const { tell } = useNotice()
  const today = (): DateRange => ({ startDate: transDate(), endDate: transDate() })
  const ranges = { 1: today, 2: getThisWeek, 3: () => getAssignMonth(serverNow()), 4: year }
  const period = usePageState<Period>(options.initialPeriod ?? { kind, ...ranges[kind]() }, 'period')
  onNewDay(() => { if (period.kind !== -1) Object.assign(period, ranges[period.kind]()) })

  const set = (next: Period) => {
    const refusal = refuse(next.startDate, next.endDate)
    if (refusal) void tell(refusal)
    if (next.startDate <= next.endDate) Object.assign(period, next, { lit: next.kind === -1 ? options.highlightedByHand : undefined })
    return refusal ? undefined : onChange(period)
  }

  return Object.assign(period, {
    choose: (next: QuickPeriod) => set({ kind: next, ...ranges[next]() }),
    start: (startDate: string) => set({ ...period, kind: -1, startDate }),
    end: (endDate: string) => set({ ...period, kind: -1, endDate }),
    /** Why the current range can't be read. */
    refusal: () => refuse(period.startDate, period.endDate),
  })
}

export const periodNames = txt([
  { value: 1, text: '本日' }, { value: 2, text: '本周' }, { value: 3, text: '本月' }, { value: 4, text: '本年' },
] as const)
