import { expect, test, vi } from 'vitest'
import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { onScannedCode, sendScannedCodeToPage, type CodeHandler } from '#src/device/scannedCodes.ts'
import { interceptBack } from '#src/runtime/backButton.ts'
import { markLoaded, createPage, pageKey, stack, type Page } from '#src/runtime/pages.ts'
import { runAfterScannedCodes } from '#src/runtime/pressQueue.ts'

const told = vi.hoisted(() => [] as string[])
vi.mock('#src/runtime/dialogs.ts', () => ({
  isBusy: () => false,
  showModal: async ({ content }: { content: string }) => told.push(content),
}))
vi.stubGlobal('document', { body: { classList: { add: () => {}, remove: () => {} } } })

const openPage = () => {
  const page = createPage('/pages/index/index')
  stack.push(page)
  return page
}

/** Loads the page, whose component then handles codes with `take`. */
const draw = async (page: Page, take: CodeHandler) => {
  await renderToString(createSSRApp({ setup: () => { onScannedCode(take) }, render: () => '' }).provide(pageKey, page))
  markLoaded(page)
}

test('a code that a page fails to handle is named in one message, and the next code is handled', async () => {
  const take = vi.fn<CodeHandler>().mockRejectedValueOnce(new TypeError()).mockResolvedValue()
  await draw(openPage(), take)
  expect(await Promise.all([sendScannedCodeToPage('6901'), sendScannedCodeToPage('6902')])).toEqual([false, true])
  expect(take.mock.calls).toEqual([['6901'], ['6902']])
  expect(told).toEqual([expect.stringContaining('6901')])
})

test('a code that is scanned before its page has loaded waits, but doesn\'t hold up the button that loads the page again', async () => {
  const page = openPage()
  const taken = sendScannedCodeToPage('6901')
  await runAfterScannedCodes(() => draw(page, async () => {}))
  expect(await taken).toBe(true)
})

test('a code that is scanned while a question is open also waits for the question that follows', async () => {
  const take = vi.fn<CodeHandler>().mockResolvedValue()
  await draw(openPage(), take)
  const closeFirst = interceptBack(() => {}, 'question')
  const taken = sendScannedCodeToPage('6901')
  closeFirst()
  await Promise.resolve()
  const closeNext = interceptBack(() => {}, 'question')
  await new Promise(done => setTimeout(done, 200))
  expect(take).not.toHaveBeenCalled()
  closeNext()
  expect(await taken).toBe(true)
})
