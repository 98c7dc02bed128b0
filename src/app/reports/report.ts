import type { Reply } from '#model/reply.ts'
import { useServerData } from '#src/app/serverData.ts'
import { useReportPeriod, type ReportPageName } from '#src/app/reports/reportPeriod.ts'
import { mayOpenReport, reports } from '#src/app/reports/reports.ts'
import { compactRange, type DateRange } from '#src/utils/dates.ts'

/** Reads a report's data. `start` and `end` are days or months without dashes. `shown` is the range that a chart of this data shows. */
type Read<T> = (start: string, end: string, shown: DateRange) => Promise<Reply<T>>

/** The data of a report, or of a page that a report opens, for the chosen period. `onPeriodChange` runs before another period is read. */
export const useReport = <T>(name: ReportPageName, read: Read<T>, onPeriodChange = () => {}) => {
  const report = reports.find(({ page }) => page === name)
  const answer = useServerData<T>(async () => {
    if (report && !mayOpenReport(report) || period.refusal()) return { ret: -403 }
    const { startDate, endDate } = period
    return read(...compactRange(period.asked()), { startDate, endDate })
  })
  const period = useReportPeriod(name, () => {
    onPeriodChange()
    return answer.load()
  })
  return { period, answer }
}
