import { searchNames } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { storage } from '#src/runtime/storage.ts'
import { formatSpecial } from '#src/utils/dates.ts'
import { limitInt } from '#src/utils/inputs.ts'
import type { DocumentListQuery } from '../documentList.ts'

/** What all lists of sales, purchases and money are asked. Whoever may not see everybody's documents asks for the own ones. */
export const orderQuery = ({ Page, PageSize, startDate, endDate }: DocumentListQuery, seeAll: number) => {
  const UserID = storage.get('loginInfo')?.UserID ?? 0
  return {
    Page, PageSize, UserID, OperatorID: may(seeAll) ? 0 : UserID,
    StartDate: formatSpecial(startDate), EndDate: formatSpecial(endDate),
  }
}

/** The names of the counter that are looked for as well, as they are stored. Nobody comes from a record to look for these. */
export const findWalkInNames = ({ text, isParty }: Pick<DocumentListQuery, 'text' | 'isParty'>) => isParty ? [] : searchNames(text)

/** The number of a document that somebody typed, also with its letters; 0 = any, and what is no number finds nothing. */
export const parseTypedNumber = (text: string) => text ? Number(limitInt(text)) || -1 : 0

/** The same where names are looked for as well: only the letters of the list's own documents may stand before it. 0 = it is no number. */
export const parseNumberWithCode = (text: string, ...codes: readonly string[]) =>
  Number(new RegExp(`^(?:${codes.join('|')})?\\s*(\\d+)$`, 'i').exec(text)?.[1] ?? 0)
