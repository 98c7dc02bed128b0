import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
// This import finds the browser once, before the test files start in parallel and all need it.
import './browser.ts'
import { buildWebApp } from './build.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the built app. */
    dist: string
  }
}

/** Builds the app once for all end-to-end tests of a run and all browsers. */
export const setup = ({ vitest }: TestProject) => {
  if ('dist' in vitest.getProvidedContext()) return
  const dist = mkdtempSync(join(tmpdir(), 'vantrel-dist-'))
  buildWebApp(dist)
  vitest.provide('dist', dist)
  return () => rmSync(dist, { recursive: true })
}
