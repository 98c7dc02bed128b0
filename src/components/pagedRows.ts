import { reactive } from 'vue'
import { onReachBottom } from '#src/runtime/pages.ts'

/** What a list says at its end. */
export type ListState = 'first' | 'more' | 'end' | 'failed'

/**
 * The rows of a list that the server gives page by page; the next page comes when the end of the list is near.
 * `read` gives one page's rows, counted from 1, and whether more follow; nothing when it failed.
 */
export const pagedRows = <Row>(read: (page: number) => Promise<{ rows: Row[], more: boolean } | undefined>) => {
  let page = 0
  let run = 0
  let loading = false

  const next = async () => {
    if (loading || list.state === 'end') return
    const mine = run
    loading = true
    if (list.state === 'failed') list.state = page ? 'more' : 'first'
    const answer = await read(page + 1).catch(() => undefined)
    // A newer search has begun meanwhile: this answer is of no use any more.
    if (mine !== run) return
    loading = false
    if (!answer) {
      list.state = 'failed'
      return
    }
    page += 1
    list.rows = page === 1 ? answer.rows : [...list.rows, ...answer.rows]
    list.state = answer.more ? 'more' : 'end'
  }

  const restart = () => {
    run += 1
    page = 0
    loading = false
    list.state = list.rows.length ? 'more' : 'first'
    return next()
  }

  const list = reactive({ rows: [], state: 'first', next, restart }) as { rows: Row[], state: ListState, next: () => Promise<void>, restart: () => Promise<void> }
  onReachBottom(next)
  return list
}
