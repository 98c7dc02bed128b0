import type { PagedList } from '#src/app/pagedList.ts'
import { sum } from '#src/utils/compute.ts'
import type { DocumentListRow } from './documentList.ts'

/**
 * Immediately shows a change of a document in its row and in the sums, without asking the server. Without `current` the
 * document was deleted.
 */
export const updateListRow = (list: Pick<PagedList<DocumentListRow>, 'rows' | 'replyDetails' | 'replace' | 'remove'>, old: DocumentListRow, current?: DocumentListRow) => {
  if (current) list.replace({ ...current, day: old.day })
  else list.remove(old)
  const difference = sum([current?.amount, -(old.amount ?? 0)])
  list.replyDetails = { ...list.replyDetails, Sum: sum([list.replyDetails.Sum, difference]) }
  const day = old.day && { ...old.day, Count: old.day.Count - (current ? 0 : 1), Sum: sum([old.day.Sum, difference]) }
  list.rows = list.rows.map(row => row.group === old.group ? { ...row, day } : row)
}
