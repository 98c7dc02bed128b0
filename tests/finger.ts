import type { Page } from 'playwright-core'

type Place = readonly [x: number, y: number]

/** A finger that comes down, slides and is lifted. `meanwhile` looks before it is. */
export const drag = async (page: Page, [x, y]: Place, [right, down]: Place, meanwhile?: () => Promise<unknown>) => {
  const phone = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number, y: number }[]) =>
    phone.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', { x, y })
  for (let part = 0.1; part <= 1; part += 0.1) await touch('touchMove', { x: x + right * part, y: y + down * part })
  await meanwhile?.()
  await touch('touchEnd')
}
