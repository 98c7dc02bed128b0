import { build } from 'vite'
import { findBrowser } from './browser.ts'

/** Builds the app once for all roads. */
export const setup = async () => {
  findBrowser()
  await build({ logLevel: 'warn', build: { outDir: '.cache/roads/dist' }, cacheDir: '.cache/roads/vite' })
}
