import { readFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { launchOptions } from '../tests/browser.ts'

/** Draws the app's icons again from `public/icon.svg`. The icon `full` has no round corners, because phones cut it to their own shape. */
const iconSvg = readFileSync('public/icon.svg', 'utf8')
const icons = [
  { name: '192', size: 192, drawing: iconSvg },
  { name: '512', size: 512, drawing: iconSvg },
  { name: 'full', size: 1024, drawing: iconSvg.replace(' rx="8"', '') },
]

const browser = await chromium.launch(launchOptions)
const page = await browser.newPage()
for (const { name, size, drawing } of icons) {
  await page.setViewportSize({ width: size, height: size })
  await page.setContent(`<body style="margin: 0">${drawing}`)
  await page.screenshot({ path: `public/icon-${name}.png`, omitBackground: true })
}
await browser.close()
