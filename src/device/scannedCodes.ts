import { onUnmounted, watch } from 'vue'
import { fillPlaceholders } from '#model/reply.ts'
import { isDialogOpen } from '#src/runtime/backButton.ts'
import { isBusy, showModal } from '#src/runtime/dialogs.ts'
import { currentPage, isOnTop, navigateTo, pages, usePage, type Page } from '#src/runtime/pages.ts'
import { setPressQueue } from '#src/runtime/pressQueue.ts'
import type { Url } from '#src/runtime/routes.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

/**
 * Puts what a code stands for where it belongs. Answers why it isn't there, if so:
 * that stays on the screen until somebody taps it away.
 */
export type CodeHandler = (code: string) => Promise<string | void>

/** Names codes, or the goods that they stand for, that were read for nothing. */
export const unusedCodesText = (...codes: string[]) => fillPlaceholders(translate(txt('扫码未录入：{}')), [codes.join(', ')])

const codeHandlers: { page: Page, take: CodeHandler }[] = []

/** What the page does with a code, whoever reads it; the component that came last counts. */
export const onCode = (take: CodeHandler) => {
  const taker = { page: usePage(), take }
  codeHandlers.push(taker)
  onUnmounted(() => codeHandlers.splice(codeHandlers.indexOf(taker), 1))
}

const findCodeHandler = (page: Page) => codeHandlers.findLast(taker => taker.page === page)?.take
export const hasCodeHandler = () => codeHandlers.some(({ page }) => isOnTop(page))

/** A code, or a press on a button that came after one. */
interface QueueItem {
  page: Page
  code?: string
  /** Tells those who wait whether it was taken. */
  end: (isTaken: boolean) => void
}

/** All that waits for its turn, in its order. */
const queue: QueueItem[] = []

const removeFromQueue = (item: QueueItem, isTaken: boolean) => {
  queue.splice(queue.indexOf(item), 1)
  if (item.code !== undefined) document.body.classList.remove('takes-code')
  item.end(isTaken)
}

const pause = () => new Promise(done => setTimeout(done, 50))

/** The pages that are taking a code, or doing what a press asked for. */
const busyPages: Page[] = []

const runOnPage = async <T>(page: Page, work: () => T) => {
  busyPages.push(page)
  try {
    return await work()
  } finally {
    busyPages.splice(busyPages.indexOf(page), 1)
  }
}

/** What takes it may still be on its way to a page that has just opened. */
const waitForCodeHandler = async (page: Page) => {
  for (let tries = 20; tries && !findCodeHandler(page); tries--) await pause()
  return findCodeHandler(page)
}

const processItem = async (turn: QueueItem) => {
  const { page, code } = turn
  if (code === undefined) return removeFromQueue(turn, true)
  const take = await waitForCodeHandler(page)
  // Buttons can be pressed meanwhile: they wait for this code.
  document.body.classList.add('takes-code')
  const trouble = take ? await take(code).catch(() => unusedCodesText(code)) : unusedCodesText(code)
  // Its page was left, and the code named.
  if (!queue.includes(turn)) return
  removeFromQueue(turn, !trouble)
  if (!trouble) return
  // Nothing is saved without it, unless that is asked for again.
  for (const press of queue.filter(later => later.page === page && later.code === undefined)) removeFromQueue(press, false)
  await showModal({ content: trouble, cancel: false })
}

const dropItemsOfClosedPages = () => {
  const left = queue.filter(({ page }) => !pages.includes(page))
  for (const turn of left) removeFromQueue(turn, false)
  const codes = left.flatMap(({ code }) => code ?? [])
  if (codes.length) void showModal({ content: unusedCodesText(...codes), cancel: false })
}

let isProcessing = false

/** Works the line off: each code has its turn once its page is there, on top, at rest and asks nothing. */
const processQueue = async () => {
  if (isProcessing) return
  isProcessing = true
  while (queue.length) {
    const next = queue.find(({ page }) => isOnTop(page))
    if (next?.page.isLoaded && !busyPages.includes(next.page) && !isBusy() && !isDialogOpen()) {
      void runOnPage(next.page, () => processItem(next))
    }
    // Where an answer leads to the next question, that stands open by then.
    await pause()
    dropItemsOfClosedPages()
  }
  isProcessing = false
}

const enqueue = (page: Page, code?: string) => new Promise<boolean>(end => {
  queue.push({ page, code, end })
  void processQueue()
})

/** Hands a code to the page that is on top; resolves to whether it was taken there. */
export const sendCodeToPage = async (code: string) => {
  const page = currentPage()
  return page !== undefined && await enqueue(page, code)
}

/** Whether codes wait for the page on top. */
export const hasQueuedCodes = () => queue.some(({ page }) => isOnTop(page))

/** Opens the page where a code belongs, and with it those that were read since. */
export const openPageForCodes = (url: Url) => {
  const [, ...later] = queue.filter(({ page }) => isOnTop(page))
  navigateTo(url)
  const page = currentPage()
  if (page) for (const turn of later) turn.page = page
}

/**
 * A press waits for the codes that were read before it, and is dropped if one of them isn't taken. Those that are read later wait until it
 * is through. Codes for a page that is still to come wait for what is pressed there.
 */
setPressQueue(async press => {
  const page = currentPage()
  if (!page?.isLoaded || isDialogOpen()) return press()
  if (hasQueuedCodes() && !await enqueue(page)) return undefined
  return runOnPage(page, press)
}, () => hasQueuedCodes() && currentPage()?.isLoaded === true)

const sessionKey = 'vantrel.codes'

const takeStoredCodes = (): [place: number, code: string][] => {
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
export const keepCodesOverReload = () => {
  watch(currentPage, top => {
    for (const [place, code] of takeStoredCodes()) {
      const page = pages[place] ?? top
      if (page) void enqueue(page, code)
    }
  }, { once: true })
  addEventListener('pagehide', () => {
    const codes = queue.flatMap(({ page, code }) => code === undefined ? [] : [[pages.indexOf(page), code]])
    if (codes.length) sessionStorage.setItem(sessionKey, JSON.stringify(codes))
  })
}
