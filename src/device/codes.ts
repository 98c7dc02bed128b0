import { onUnmounted, watch } from 'vue'
import { filled } from '#model/reply.ts'
import { isAsked } from '#src/runtime/covers.ts'
import { isBusy, showModal } from '#src/runtime/dialogs.ts'
import { currentPage, isOnTop, navigateTo, pages, usePage, type Page } from '#src/runtime/pages.ts'
import { setPresses } from '#src/runtime/presses.ts'
import type { Url } from '#src/runtime/routes.ts'
import { say } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/written.ts'

/**
 * Puts what a code stands for where it belongs. Answers why it isn't there, if so:
 * that stays on the screen until somebody taps it away.
 */
export type TakeCode = (code: string) => Promise<string | void>

/** Names codes, or the goods that they stand for, that were read for nothing. */
export const notTaken = (...codes: string[]) => filled(say(txt('扫码未录入：{}')), [codes.join(', ')])

const takers: { page: Page, take: TakeCode }[] = []

/** What the page does with a code, whoever reads it; the component that came last counts. */
export const onCode = (take: TakeCode) => {
  const taker = { page: usePage(), take }
  takers.push(taker)
  onUnmounted(() => takers.splice(takers.indexOf(taker), 1))
}

const takerOn = (page: Page) => takers.findLast(taker => taker.page === page)?.take
export const takesCodes = () => takers.some(({ page }) => isOnTop(page))

/** A code, or a press on a button that came after one. */
interface Turn {
  page: Page
  code?: string
  /** Tells those who wait whether it was taken. */
  end: (isTaken: boolean) => void
}

/** All that waits for its turn, in its order. */
const line: Turn[] = []

const leave = (turn: Turn, isTaken: boolean) => {
  line.splice(line.indexOf(turn), 1)
  if (turn.code !== undefined) document.body.classList.remove('takes-code')
  turn.end(isTaken)
}

const pause = () => new Promise(done => setTimeout(done, 50))

/** The pages that are taking a code, or doing what a press asked for. */
const working: Page[] = []

const workOn = async <T>(page: Page, work: () => T) => {
  working.push(page)
  try {
    return await work()
  } finally {
    working.splice(working.indexOf(page), 1)
  }
}

/** What takes it may still be on its way to a page that has just opened. */
const takerSoonOn = async (page: Page) => {
  for (let tries = 20; tries && !takerOn(page); tries--) await pause()
  return takerOn(page)
}

const workOff = async (turn: Turn) => {
  const { page, code } = turn
  if (code === undefined) return leave(turn, true)
  const take = await takerSoonOn(page)
  // Buttons can be pressed meanwhile: they wait for this code.
  document.body.classList.add('takes-code')
  const trouble = take ? await take(code).catch(() => notTaken(code)) : notTaken(code)
  // Its page was left, and the code named.
  if (!line.includes(turn)) return
  leave(turn, !trouble)
  if (!trouble) return
  // Nothing is saved without it, unless that is asked for again.
  for (const press of line.filter(later => later.page === page && later.code === undefined)) leave(press, false)
  await showModal({ content: trouble, cancel: false })
}

const nameLeft = () => {
  const left = line.filter(({ page }) => !pages.includes(page))
  for (const turn of left) leave(turn, false)
  const codes = left.flatMap(({ code }) => code ?? [])
  if (codes.length) void showModal({ content: notTaken(...codes), cancel: false })
}

let isFollowing = false

/** Works the line off: each code has its turn once its page is there, on top, at rest and asks nothing. */
const follow = async () => {
  if (isFollowing) return
  isFollowing = true
  while (line.length) {
    const next = line.find(({ page }) => isOnTop(page))
    if (next?.page.isThere && !working.includes(next.page) && !isBusy() && !isAsked()) void workOn(next.page, () => workOff(next))
    // Where an answer leads to the next question, that stands open by then.
    await pause()
    nameLeft()
  }
  isFollowing = false
}

const waitIn = (page: Page, code?: string) => new Promise<boolean>(end => {
  line.push({ page, code, end })
  void follow()
})

/** Hands a code to the page that is on top; resolves to whether it was taken there. */
export const takeCode = async (code: string) => {
  const page = currentPage()
  return page !== undefined && await waitIn(page, code)
}

/** Whether codes wait for the page on top. */
export const codesWait = () => line.some(({ page }) => isOnTop(page))

/** Opens the page where a code belongs, and with it those that were read since. */
export const leadCodesTo = (url: Url) => {
  const [, ...later] = line.filter(({ page }) => isOnTop(page))
  navigateTo(url)
  const page = currentPage()
  if (page) for (const turn of later) turn.page = page
}

/**
 * A press waits for the codes that were read before it, and is dropped if one of them isn't taken. Those that are read later wait until it
 * is through. Codes for a page that is still to come wait for what is pressed there.
 */
setPresses(async press => {
  const page = currentPage()
  if (!page?.isThere || isAsked()) return press()
  if (codesWait() && !await waitIn(page)) return undefined
  return workOn(page, press)
}, () => codesWait() && currentPage()?.isThere === true)

const sessionKey = 'vantrel.codes'

const takeKept = (): [place: number, code: string][] => {
  try {
    const kept = sessionStorage.getItem(sessionKey) ?? '[]'
    sessionStorage.removeItem(sessionKey)
    return JSON.parse(kept)
  } catch {
    return []
  }
}

/**
 * Codes whose turn is still to come when the app starts anew have it afterwards, on the page for which they were read. Called before
 * anything else listens to the end of the app: while others do, what is being looked up breaks off, and its code leaves the line.
 */
export const keepCodes = () => {
  watch(currentPage, top => {
    for (const [place, code] of takeKept()) {
      const page = pages[place] ?? top
      if (page) void waitIn(page, code)
    }
  }, { once: true })
  addEventListener('pagehide', () => {
    const codes = line.flatMap(({ page, code }) => code === undefined ? [] : [[pages.indexOf(page), code]])
    if (codes.length) sessionStorage.setItem(sessionKey, JSON.stringify(codes))
  })
}
