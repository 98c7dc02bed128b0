import { useEntry } from '#src/app/entry.ts'
import { translateTxt } from '#src/app/language.ts'
import { pageState } from '#src/runtime/pages.ts'
import { checkDate, getAssignMonth, getThisWeek, transDate, type DateRange } from '#src/utils/dates.ts'
import { txt } from '#src/utils/written.ts'

/** 本日, 本周, 本月 and 本年; -1 = chosen by hand. */
export type PeriodKind = 1 | 2 | 3 | 4 | -1

export interface Period extends DateRange {
  kind: PeriodKind
}

const yearSoFar = (): DateRange => ({ startDate: `${transDate().slice(0, 4)}-01-01`, endDate: transDate() })

/** Why nothing can be asked for these days, in the person's language. */
export const rangeRefusal = (startDate: string, endDate: string) => {
  if (startDate > endDate) return translateTxt('开始时间不能大于结束时间')
  const refusal = checkDate(startDate, endDate)
  return refusal ? translateTxt(refusal) + translateTxt('本次查询取消！') : undefined
}

interface PeriodOptions {
  /** The one that the page begins with. */
  kind?: Exclude<PeriodKind, -1>
  /** What 本年 stands for, where it isn't the year up to today. */
  year?: () => DateRange
}

/** The days that a list or a report covers. `changed` reads it anew for each period that may be asked for. */
export const usePeriod = (changed: (period: Period) => unknown, { kind = 3, year = yearSoFar }: PeriodOptions = {}) => {
  const { tell } = useEntry()
  const today = (): DateRange => ({ startDate: transDate(), endDate: transDate() })
  const ranges = { 1: today, 2: getThisWeek, 3: () => getAssignMonth(new Date()), 4: year }
  const period = pageState<Period>({ kind, ...ranges[kind]() }, 'period')

  const set = (next: Period) => {
    const refusal = rangeRefusal(next.startDate, next.endDate)
    if (refusal) return void tell(refusal)
    Object.assign(period, next)
    return changed(period)
  }

  return Object.assign(period, {
    choose: (next: Exclude<PeriodKind, -1>) => set({ kind: next, ...ranges[next]() }),
    start: (startDate: string) => set({ ...period, kind: -1, startDate }),
    end: (endDate: string) => set({ ...period, kind: -1, endDate }),
  })
}

export const periodNames = txt([{ value: 1, text: '本日' }, { value: 2, text: '本周' }, { value: 3, text: '本月' }, { value: 4, text: '本年' }] as const)
