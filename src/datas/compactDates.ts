import { formatSpecial } from '#src/utils/dates.ts'

/** For the lists that take their days as eight digits, whatever time the pages give with them. */
export const compactDates = <T extends { Start: string, End: string }>(query: T): T =>
  ({ ...query, Start: formatSpecial(query.Start.slice(0, 10)), End: formatSpecial(query.End.slice(0, 10)) })
