import { onUnmounted, watch } from 'vue'
import { fillPlaceholders } from '#model/reply.ts'
import { isDialogOpen } from '#src/runtime/backButton.ts'
import { isBusy, showModal } from '#src/runtime/dialogs.ts'
import { currentPage, isOnTop, navigateTo, pages, usePage, type Page } from '#src/runtime/pages.ts'
import { registerScannedCodeQueue } from '#src/runtime/pressQueue.ts'
import type { Url } from '#src/runtime/routes.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

/**
 * Does what a scanned code is for, such as adding its product. Resolves to a message if that fails. The message stays on the
 * screen until the user closes it.
 */
export type CodeHandler = (code: string) => Promise<string | void>

/** Message about scanned codes, or their products, that were not added. */
export const unusedCodesText = (...codes: string[]) => fillPlaceholders(translate(txt('扫码未录入：{}')), [codes.join(', ')])

const codeHandlers: { page: Page, take: CodeHandler }[] = []

/**
 * Sets what the page does with a code, whether the camera or a hand scanner has read it. If several components set this, the
 * last one counts.
 */
export const onScannedCode = (take: CodeHandler) => {
  const handler = { page: usePage(), take }
  codeHandlers.push(handler)
  onUnmounted(() => codeHandlers.splice(codeHandlers.indexOf(handler), 1))
}

const findCodeHandler = (page: Page) => codeHandlers.findLast(handler => handler.page === page)?.take
export const hasCodeHandler = () => codeHandlers.some(({ page }) => isOnTop(page))

/** A scanned code, or without `code` a button that was pressed after a scan. */
interface QueueItem {
  page: Page
  code?: string
  /** Reports whether the code was handled, or whether the press may go on. */
  end: (isHandled: boolean) => void
}

const queue: QueueItem[] = []

const removeFromQueue = (item: QueueItem, isHandled: boolean) => {
  queue.splice(queue.indexOf(item), 1)
  if (item.code !== undefined) document.body.classList.remove('takes-code')
  item.end(isHandled)
}

const pause = () => new Promise(done => setTimeout(done, 50))

/** Pages that are handling a code or a button press. */
const busyPages: Page[] = []

const markPageBusyWhile = async <T>(page: Page, work: () => T) => {
  busyPages.push(page)
  try {
    return await work()
  } finally {
    busyPages.splice(busyPages.indexOf(page), 1)
  }
}

/** On a page that has just opened, the component that handles codes may still be loading. */
const waitForCodeHandler = async (page: Page) => {
  for (let tries = 20; tries && !findCodeHandler(page); tries--) await pause()
  return findCodeHandler(page)
}

const processItem = async (item: QueueItem) => {
  const { page, code } = item
  if (code === undefined) return removeFromQueue(item, true)
  const take = await waitForCodeHandler(page)
  // With this class the footer's buttons can be pressed while the code is handled. Their presses wait for it.
  document.body.classList.add('takes-code')
  const problem = take ? await take(code).catch(() => unusedCodesText(code)) : unusedCodesText(code)
  // A code that is no longer in the queue belongs to a page that was closed meanwhile. A message has named it already.
  if (!queue.includes(item)) return
  removeFromQueue(item, !problem)
  if (!problem) return
  // The buttons that waited for this code, such as "save", do nothing. The user has to press them again.
  for (const press of queue.filter(later => later.page === page && later.code === undefined)) removeFromQueue(press, false)
  await showModal({ content: problem, cancel: false })
}

const dropItemsOfClosedPages = () => {
  const droppedItems = queue.filter(({ page }) => !pages.includes(page))
  for (const item of droppedItems) removeFromQueue(item, false)
  const codes = droppedItems.flatMap(({ code }) => code ?? [])
  if (codes.length) void showModal({ content: unusedCodesText(...codes), cancel: false })
}

let isProcessing = false

/** Handles waiting codes in their order. Each waits until its page is loaded, on top and idle, and no dialog is open. */
const processQueue = async () => {
  if (isProcessing) return
  isProcessing = true
  while (queue.length) {
    const next = queue.find(({ page }) => isOnTop(page))
    if (next?.page.isLoaded && !busyPages.includes(next.page) && !isBusy() && !isDialogOpen()) {
      void markPageBusyWhile(next.page, () => processItem(next))
    }
    // The answer to a question may lead to the next one. After this pause the next one is open, so the code waits for it too.
    await pause()
    dropItemsOfClosedPages()
  }
  isProcessing = false
}

const enqueueCodeOrPress = (page: Page, code?: string) => new Promise<boolean>(end => {
  queue.push({ page, code, end })
  void processQueue()
})

/** Passes a code to the current page. Resolves to whether it was handled there. */
export const sendScannedCodeToPage = async (code: string) => {
  const page = currentPage()
  return page !== undefined && await enqueueCodeOrPress(page, code)
}

/** Whether codes are waiting for the current page. */
export const hasQueuedCodes = () => queue.some(({ page }) => isOnTop(page))

/** Opens another page for the code that is being handled. The codes that were scanned after it go to that page too. */
export const openPageAndMoveCodes = (url: Url) => {
  const [, ...later] = queue.filter(({ page }) => isOnTop(page))
  navigateTo(url)
  const page = currentPage()
  if (page) for (const item of later) item.page = page
}

/**
 * A button press waits for the codes that were scanned before it, and does nothing if one of them fails. Codes that are
 * scanned later wait until the press is done. On a page that is still loading, and in a dialog, a press doesn't wait, since
 * the codes can't be handled before it.
 */
registerScannedCodeQueue(async press => {
  const page = currentPage()
  if (!page?.isLoaded || isDialogOpen()) return press()
  if (hasQueuedCodes() && !await enqueueCodeOrPress(page)) return undefined
  return markPageBusyWhile(page, press)
}, () => hasQueuedCodes() && currentPage()?.isLoaded === true)

const sessionKey = 'vantrel.codes'

const takeStoredCodes = (): [pageIndex: number, code: string][] => {
  try {
    const kept = sessionStorage.getItem(sessionKey) ?? '[]'
    sessionStorage.removeItem(sessionKey)
    return JSON.parse(kept)
  } catch {
    return []
  }
}

/**
 * Stores the codes that are still waiting when the app reloads, and handles them afterwards on the same page. Must be called
 * before anything else listens to `pagehide`: while other listeners run, a request for a code may fail, and that code would
 * leave the queue before it is stored.
 */
export const keepCodesOverReload = () => {
  watch(currentPage, top => {
    for (const [pageIndex, code] of takeStoredCodes()) {
      const page = pages[pageIndex] ?? top
      if (page) void enqueueCodeOrPress(page, code)
    }
  }, { once: true })
  addEventListener('pagehide', () => {
    const codes = queue.flatMap(({ page, code }) => code === undefined ? [] : [[pages.indexOf(page), code]])
    if (codes.length) sessionStorage.setItem(sessionKey, JSON.stringify(codes))
  })
}
