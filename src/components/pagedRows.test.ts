/*
 * Drives the paged list against a server played by hand: each read leaves an open promise in
 * `asked`, and a test settles it by position, so the test decides when and in which order pages
 * arrive.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { pagedRows } from '#src/components/pagedRows.ts'

let reachBottom: () => unknown
vi.mock('#src/runtime/pages.ts', () => ({ onReachBottom: (run: () => unknown) => { reachBottom = run } }))

type Answer = { rows: string[], more: boolean } | undefined
let asked: { page: number, answer: (answer: Answer) => void }[]
const list = () => pagedRows(page => new Promise<Answer>(answer => { asked.push({ page, answer }) }))
const answer = async (position: number, given: Answer) => {
  asked[position]?.answer(given)
  await vi.waitFor(() => {})
}

beforeEach(() => { asked = [] })

it('goes on after a failure where it stopped, and asks for no page twice', async () => {
  const rows = list()
  void rows.restart()
  await answer(0, { rows: ['a', 'b'], more: true })
  reachBottom()
  // Page 2 is still loading, so this second call asks for nothing. The pages asked for are
  // therefore 1, 2 and, after the failure, 2 again.
  reachBottom()
  await answer(1, undefined)
  expect(rows).toMatchObject({ rows: ['a', 'b'], state: 'failed' })
  void rows.next()
  await answer(2, { rows: ['c'], more: false })
  reachBottom()
  expect(rows).toMatchObject({ rows: ['a', 'b', 'c'], state: 'end' })
  expect(asked.map(({ page }) => page)).toEqual([1, 2, 2])
})

it('shows what the last search found, though an older one answers later', async () => {
  const rows = list()
  void rows.restart()
  void rows.restart()
  await answer(1, { rows: ['new'], more: false })
  // This answer belongs to the first restart, whose run number is outdated, so its rows are
  // dropped.
  await answer(0, { rows: ['old'], more: true })
  expect(rows).toMatchObject({ rows: ['new'], state: 'end' })
})
