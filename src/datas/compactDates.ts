import { formatSpecial } from '#src/utils/dates.ts'

/** For the lists that take their days as eight digits. */
export const compactDates = <T extends { Start: string, End: string }>(query: T): T =>
  ({ ...query, Start: formatSpecial(query.Start), End: formatSpecial(query.End) })
