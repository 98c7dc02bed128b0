import type { Page } from 'playwright-core'
import { median, createTimeRow, type Row } from './row.ts'
import { recordCount, slowdown, type SlowPhone } from './slowPhone.ts'

/**
 * Measures the milliseconds from typing a search text, and from tapping +, until the result is drawn. `blank` counts the
 * frames without rows while the list scrolls fast.
 */
const measureListActions = (searchTexts: string[]) => async (page: Page) => {
  const { typing, tapping, blank } = await page.evaluate(async searchTexts => {
    const measureFrame = async (act: () => void) => {
      const start = performance.now()
      act()
      await nextFrame()
      const time = performance.now() - start
      await new Promise(done => { setTimeout(done, 200) })
      return time
    }

    const field = document.querySelector('input[type=search]')
    const list = document.querySelector('.virtual-list')
    if (!(field instanceof HTMLInputElement) || !list) throw new Error('no list')
    const typing: number[] = []
    for (const text of searchTexts) {
      typing.push(await measureFrame(() => {
        field.value = text
        field.dispatchEvent(new Event('input'))
      }))
    }

    const tapping: number[] = []
    for (let tap = 0; tap < 9; tap++) {
      const plus = document.querySelector<HTMLElement>('.virtual-list [aria-label^=增加]')
      if (plus) tapping.push(await measureFrame(() => plus.click()))
    }

    let scroller = list.parentElement
    while (scroller && !/auto|scroll/.test(getComputedStyle(scroller).overflowY)) scroller = scroller.parentElement
    if (!scroller) throw new Error('nothing scrolls')
    const { left, top, width, height } = scroller.getBoundingClientRect()
    let blank = 0
    for (let step = 0; step < 100; step++) {
      scroller.scrollTop += height
      await nextFrame()
      if (!document.elementFromPoint(left + width / 2, top + height / 2)?.closest('.entry')) blank++
    }
    return { typing, tapping, blank }
  }, searchTexts)
  return { typing: median(typing), tapping: median(tapping), blank }
}

const createBlankFramesRow = (title: string, blankFrames: number): Row =>
  ({ title, measured: `${blankFrames} empty frames`, target: 'none', isReached: blankFrames === 0 })

export const measureLists = async (phone: SlowPhone): Promise<Row[]> => {
  const goods = await phone.measurePage(
    'pages/index/billing/selectGoods/selectGoods',
    '.entry',
    measureListActions(['n', 'nf', 'kqs7', 'kqs77', '690000000012', '山泉', '']),
  )
  const catalogue = await phone.measurePage(
    'pages/goods/goods',
    '.entry',
    measureListActions(['n', 'nf', 'kqs7', 'kqs77', '690000000012', '山泉', '']),
  )
  const customers = await phone.measurePage(
    'pages/index/billing/selectGuest/selectGuest',
    '.entry',
    measureListActions(['z', 'zj', 'xmb7', 'xmb77', '张', '卖部9', '']),
  )
  return [
    createTimeRow(`typing in the search of ${recordCount} goods, processor slowed ${slowdown} times`, goods.typing, 100),
    createTimeRow('a tap on + until its figure shows', goods.tapping, 50),
    createBlankFramesRow(`scrolling through ${recordCount} goods`, goods.blank),
    createTimeRow(`typing in the search of the list that keeps ${recordCount} goods`, catalogue.typing, 100),
    createBlankFramesRow('scrolling through it', catalogue.blank),
    createTimeRow(`typing in the search of ${recordCount} customers`, customers.typing, 100),
    createBlankFramesRow(`scrolling through ${recordCount} customers`, customers.blank),
  ]
}
