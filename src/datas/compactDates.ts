import { formatSpecial } from '#src/utils/dates.ts'

/** Changes `Start` and `End` to YYYYMMDD, as some lists need them. Pages may pass them with hyphens and a time. */
export const compactDates = <T extends { Start: string, End: string }>(query: T): T =>
  ({ ...query, Start: formatSpecial(query.Start.slice(0, 10)), End: formatSpecial(query.End.slice(0, 10)) })
