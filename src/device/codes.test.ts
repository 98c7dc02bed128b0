import { expect, test, vi } from 'vitest'
import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { onCode, takeCode, type TakeCode } from '#src/device/codes.ts'
import { coverPage } from '#src/runtime/covers.ts'
import { arrive, openPage, pageKey, stack, type Page } from '#src/runtime/pages.ts'
import { takePress } from '#src/runtime/presses.ts'

const told = vi.hoisted(() => [] as string[])
vi.mock('#src/runtime/dialogs.ts', () => ({
  isBusy: () => false,
  showModal: async ({ content }: { content: string }) => told.push(content),
}))
vi.stubGlobal('document', { body: { classList: { add: () => {}, remove: () => {} } } })

const open = () => {
  const page = openPage('/pages/index/index')
  stack.push(page)
  return page
}

/** The page's file has come. */
const draw = async (page: Page, take: TakeCode) => {
  await renderToString(createSSRApp({ setup: () => { onCode(take) }, render: () => '' }).provide(pageKey, page))
  arrive(page)
}

test('a code with which a page can\'t cope is named once, and the next one has its turn', async () => {
  const take = vi.fn<TakeCode>().mockRejectedValueOnce(new TypeError()).mockResolvedValue()
  await draw(open(), take)
  expect(await Promise.all([takeCode('6901'), takeCode('6902')])).toEqual([false, true])
  expect(take.mock.calls).toEqual([['6901'], ['6902']])
  expect(told).toEqual([expect.stringContaining('6901')])
})

test('a code waits for a page that is still to come, but holds back no press that asks for the page again', async () => {
  const page = open()
  const taken = takeCode('6901')
  await takePress(() => draw(page, async () => {}))
  expect(await taken).toBe(true)
})

test('a code that is read while a question is open waits for the one to which its answer leads', async () => {
  const take = vi.fn<TakeCode>().mockResolvedValue()
  await draw(open(), take)
  const closeFirst = coverPage(() => {}, 'question')
  const taken = takeCode('6901')
  closeFirst()
  await Promise.resolve()
  const closeNext = coverPage(() => {}, 'question')
  await new Promise(done => setTimeout(done, 200))
  expect(take).not.toHaveBeenCalled()
  closeNext()
  expect(await taken).toBe(true)
})
