import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
// Finds a browser before the roads, each of which looks for it, begin side by side.
import './browser.ts'
import { buildWebApp } from './build.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the built app. */
    dist: string
  }
}

/** Builds the app once for all roads of a run, whichever browser walks them. */
export const setup = ({ vitest }: TestProject) => {
  if ('dist' in vitest.getProvidedContext()) return
  const dist = mkdtempSync(join(tmpdir(), 'vantrel-dist-'))
  buildWebApp(dist)
  vitest.provide('dist', dist)
  return () => rmSync(dist, { recursive: true })
}
