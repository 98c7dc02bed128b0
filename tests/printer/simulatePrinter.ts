/*
 * Runs the simulated printer inside the page and reads its output from Node: Vite bundles the
 * simulation into one script, an init script starts it on each load, and later calls reach it
 * through `globalThis.printer`.
 */
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { printOn, type PaperKind } from './paper.ts'
import type { PrinterState, PrinterOptions } from './printer.ts'

const bundlePrinterSimulation = async () => {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry: fileURLToPath(new URL('printer.ts', import.meta.url)), name: 'printing', formats: ['iife'] } },
  })
  // `build` can return one result, several, or a watcher, which has no `output`.
  const [result] = [built].flat()
  if (!result || !('output' in result)) throw new Error('The printer could not be bundled')
  return result.output[0].code
}

let printerSimulation: Promise<string> | undefined

/** Simulates a Bluetooth printer near the phone, from the next load of the page on. */
export const simulatePrinter = async (page: Page, options: PrinterOptions = {}) => {
  // Keeping the promise rather than its text lets parallel calls share one build.
  printerSimulation ??= bundlePrinterSimulation()
  await page.addInitScript({ content: `${await printerSimulation};printing.simulatePrinter(${JSON.stringify(options)})` })
  // A reload starts a new printer, so earlier writes are gone.
  const writes = () => page.evaluate(() => globalThis.printer?.writes ?? [])
  return {
    writes,
    /** Everything that has been printed so far. */
    readPaper: async (kind: PaperKind = 58) => printOn(kind, Uint8Array.from((await writes()).flatMap(({ bytes }) => bytes))),
    setState: (state: PrinterState) => page.evaluate(state => globalThis.printer?.setState(state), state),
  }
}
