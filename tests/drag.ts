import type { Page } from 'playwright-core'

type Point = readonly [x: number, y: number]

export const drag = async (page: Page, [x, y]: Point, [right, down]: Point, beforeRelease?: () => Promise<unknown>) => {
  const devTools = await page.context().newCDPSession(page)
  const sendTouch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number, y: number }[]) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints })
  await sendTouch('touchStart', { x, y })
  for (let progress = 0.1; progress <= 1; progress += 0.1) await sendTouch('touchMove', { x: x + right * progress, y: y + down * progress })
  await beforeRelease?.()
  await sendTouch('touchEnd')
}
