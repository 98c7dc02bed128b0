import { searchNames } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { storage } from '#src/runtime/storage.ts'
import { formatSpecial } from '#src/utils/dates.ts'
import { limitInt } from '#src/utils/inputs.ts'
import type { DocumentListQuery } from '../documentList.ts'

/** Fields that all lists of sales, purchases and money send. Without the right `seeAll`, users get only their own documents. */
export const commonQuery = ({ Page, PageSize, startDate, endDate }: DocumentListQuery, seeAll: number) => {
  const UserID = storage.get('loginInfo')?.UserID ?? 0
  return {
    Page, PageSize, UserID, OperatorID: may(seeAll) ? 0 : UserID,
    StartDate: formatSpecial(startDate), EndDate: formatSpecial(endDate),
  }
}

/** Stored names of walk-in parties that match the text in the app's language. A record that opened the list is never a walk-in party. */
export const findWalkInNames = ({ text, isParty }: Pick<DocumentListQuery, 'text' | 'isParty'>) => isParty ? [] : searchNames(text)

/** The entered document number, with or without letters such as XSD. 0 = nothing was entered; -1 = not a number, which finds nothing. */
export const parseDocumentNumber = (text: string) => text ? Number(limitInt(text)) || -1 : 0

/** For fields that also search names: only the letters in `codes` may precede the number. 0 = the text is not a document number. */
export const documentNumberOrZero = (text: string, ...codes: readonly string[]) =>
  Number(new RegExp(`^(?:${codes.join('|')})?\\s*(\\d+)$`, 'i').exec(text)?.[1] ?? 0)
