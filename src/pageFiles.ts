import type { Component } from 'vue'
import { hasTabBar } from '#src/app/tabBars.ts'
import MissingPage from '#src/components/MissingPage.vue'
import { loadChunk } from '#src/runtime/loadChunk.ts'

declare global {
  interface Navigator {
    /** Missing in some browsers. */
    readonly connection?: { readonly saveData?: boolean }
  }
}

/** All pages. Components in a folder `parts` belong to the pages beside it, and have no route. */
const files = import.meta.glob<Component>(['./pages/**/*.vue', '!./pages/**/parts/**'], { import: 'default' })
const loadedPages = new Map<string, Component>()

const fetchPage = async (path: string) => {
  // `#/gallery` shows all shared components, while developing and in builds with VITE_GALLERY=1.
  if ((import.meta.env.DEV || import.meta.env.VITE_GALLERY) && path === 'gallery') {
    return (await import('#src/components/gallery/Gallery.vue')).default
  }
  const page = await files[`./${path}.vue`]?.() ?? MissingPage
  loadedPages.set(path, page)
  return page
}

/** A page that has been loaded is returned directly, so that the tap that opens it also draws it. */
export const loadPage = (path: string) => loadedPages.get(path) ?? loadChunk(() => fetchPage(path))

/** Resolves when the phone has nothing else to do. Some browsers can't tell, so there it resolves immediately. */
const waitUntilIdle = () => new Promise<unknown>(done => { (globalThis.requestIdleCallback ?? setTimeout)(done) })

/** Loads pages in advance, so that they open immediately, even on a slow network. A page that fails here is loaded when it is opened. */
export const preloadPages = async (paths: string[]) => {
  if (import.meta.env.DEV || navigator.connection?.saveData) return
  for (const path of paths) {
    await new Promise(done => setTimeout(done, 200))
    await waitUntilIdle()
    if (!loadedPages.has(path)) await fetchPage(path).catch(() => {})
  }
}

/**
 * Pages that users open all day: the main pages and reports, those to fill in, show and print documents, and the lists and
 * records of products, customers and suppliers.
 */
export const dailyPages = Object.keys(files)
  .map(file => file.slice('./'.length, -'.vue'.length))
  .filter(path => hasTabBar(path)
    || /^pages\/(index\/billing\/|detail\/|print\/|(index\/(guest|supplier)|goods)\/(\w+|crud\/detail)$)/.test(path))
