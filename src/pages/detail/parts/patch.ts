import type { PagedList } from '#src/app/pagedList.ts'
import { sum } from '#src/utils/compute.ts'
import type { Listed } from './documentList.ts'

/** Shows at once what became of a document, in its row and in the sums: nothing is left of one that was deleted. */
export const patch = (list: Pick<PagedList<Listed>, 'rows' | 'answer' | 'replace' | 'remove'>, old: Listed, now?: Listed) => {
  if (now) list.replace({ ...now, day: old.day })
  else list.remove(old)
  const difference = sum([now?.amount, -(old.amount ?? 0)])
  list.answer = { ...list.answer, Sum: sum([list.answer.Sum, difference]) }
  const day = old.day && { ...old.day, Count: old.day.Count - (now ? 0 : 1), Sum: sum([old.day.Sum, difference]) }
  list.rows = list.rows.map(row => row.group === old.group ? { ...row, day } : row)
}
