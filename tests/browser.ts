import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/** The browser that the tests drive: the setting CHROMIUM, else the first one found on PATH. */
export const findBrowser = () => {
  const found = process.env.CHROMIUM
    ?? (process.env.PATH ?? '').split(delimiter).flatMap(folder => names.map(name => join(folder, name))).find(existsSync)
  if (found) return found
  throw new Error('The tests need Chromium. Install it (on Debian: apt-get install chromium fonts-noto-cjk) or name its file in the setting CHROMIUM.')
}
