import type { Component } from 'vue'
import { hasTabBar } from '#src/app/tabBars.ts'
import MissingPage from '#src/components/MissingPage.vue'
import { loadChunk } from '#src/runtime/loadChunk.ts'

declare global {
  interface Navigator {
    /** Not every browser tells. */
    readonly connection?: { readonly saveData?: boolean }
  }
}

/** A page's own components live in a folder `parts` beside it. */
const files = import.meta.glob<Component>(['./pages/**/*.vue', '!./pages/**/parts/**'], { import: 'default' })
const arrived = new Map<string, Component>()

const fetchPage = async (path: string) => {
  // `#/gallery` shows what pages are made of: while developing, and in a build made with VITE_GALLERY=1.
  if ((import.meta.env.DEV || import.meta.env.VITE_GALLERY) && path === 'gallery') {
    return (await import('#src/components/gallery/Gallery.vue')).default
  }
  const page = await files[`./${path}.vue`]?.() ?? MissingPage
  arrived.set(path, page)
  return page
}

/** A page that has arrived is drawn with the very tap that opens it. */
export const loadPage = (path: string) => arrived.get(path) ?? loadChunk(() => fetchPage(path))

/** Waits until the phone has nothing else to do; not every browser tells. */
const idle = () => new Promise<unknown>(done => { (globalThis.requestIdleCallback ?? setTimeout)(done) })

/**
 * Pages arrive before they are asked for: each then opens at once, on a poor network too.
 * One that doesn't come is fetched when it is opened.
 */
export const loadAhead = async (paths: string[]) => {
  if (import.meta.env.DEV || navigator.connection?.saveData) return
  for (const path of paths) {
    await new Promise(done => setTimeout(done, 200))
    await idle()
    if (!arrived.has(path)) await fetchPage(path).catch(() => {})
  }
}

/**
 * What people open all day: the main pages and reports, what fills, shows and prints a document,
 * and the lists and records of goods, customers and suppliers.
 */
export const dailyPages = Object.keys(files)
  .map(file => file.slice('./'.length, -'.vue'.length))
  .filter(path => hasTabBar(path)
    || /^pages\/(index\/billing\/|detail\/|print\/|(index\/(guest|supplier)|goods)\/(\w+|crud\/detail)$)/.test(path))
