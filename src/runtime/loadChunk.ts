import { watch } from 'vue'
import { hasEntries, isDialogOpenOrSaving } from '#src/runtime/backButton.ts'
import { isBusy, showToast } from '#src/runtime/dialogs.ts'
import { currentPage, pages, type Page } from '#src/runtime/pages.ts'
import { hasPendingScannedCodes } from '#src/runtime/pressQueue.ts'
import { requestTimeout } from '#src/runtime/settings.ts'
import { hasUnstoredValues, storage } from '#src/runtime/storage.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The app has reloaded itself to get a missing file. It does so only once, since the user hadn't asked for that file. */
    isStartedAnew: boolean
  }
}

/** Whether the user has tapped or typed anything since the app started. */
let hadInput = false
export const trackFirstTapOrKey = () => {
  for (const kind of ['pointerdown', 'keydown']) addEventListener(kind, () => { hadInput = true }, { capture: true, once: true })
}

/** The sign-in page of a public network also answers requests, so look for something that only the app's own page contains. */
const isServerReachable = () => fetch(location.pathname, { cache: 'no-store', signal: AbortSignal.timeout(5000) })
  .then(async answer => answer.ok && (await answer.text()).includes('id="settings"')).catch(() => false)

const pause = (milliseconds: number) => new Promise(done => setTimeout(done, milliseconds))

/** If the browser stores nothing, a reload would lose what was entered. */
const wouldReloadLoseEntries = () => hasUnstoredValues.value && pages.some(hasEntries)

/** A reload while someone types would break off a word and close the keyboard. */
const isTyping = () => document.activeElement?.matches('input, textarea') === true

/**
 * Reloads the app as soon as that interrupts nothing. The open pages come back with all input. Resolves to false if there
 * was no such moment, or if the user has moved on to another page and no longer needs the missing file. The app doesn't
 * reload while the cursor is in a field: tapping the missing part again moves the focus and retries. If the user hasn't
 * touched the app since it started, it never reloads, since it could do so forever.
 */
const reloadWhenIdleOnPage = async (page: Page | undefined) => {
  for (const end = Date.now() + requestTimeout; hadInput && currentPage() === page && Date.now() < end; await pause(50)) {
    if (wouldReloadLoseEntries() || isDialogOpenOrSaving() || isBusy() || hasPendingScannedCodes() || isTyping()) continue
    location.reload()
    return true
  }
  return false
}

/**
 * Loads a part of the app that the user has asked for. If its file fails twice although the server answers, the app
 * reloads: many browsers never request a failed file again, and after an update of the server the old files are gone.
 */
export const loadChunk = async <T>(load: () => Promise<T>) => {
  const page = currentPage()
  try {
    return await load()
  } catch (error) {
    if (!await isServerReachable()) throw error
  }
  try {
    return await load()
  } catch (error) {
    // If the app reloads, never resolve: there is no failure to report.
    if (await Promise.race([reloadWhenIdleOnPage(page), pause(500).then(() => false)])) return new Promise<never>(() => {})
    throw error
  }
}

/** `loadChunk` for something that opens over a page. If the network fails, a notice says so, and the next tap tries again. */
export const tryLoadChunk = async <T>(load: () => Promise<T>) => {
  try {
    return await loadChunk(load)
  } catch {
    showToast(translate(txt('网络异常，请稍后再试')))
  }
}

/**
 * Loads a file that was missing when the app started, as soon as the server answers. If the browser never requests a failed
 * file again, the app reloads once: immediately if the user hasn't touched it yet, otherwise when they have moved on to
 * another page and aren't typing.
 */
export const loadWhenOnline = async (load: () => Promise<unknown>) => {
  while (!await load().then(() => true, () => false)) {
    if (!await isServerReachable()) {
      await pause(3000)
      continue
    }
    if (storage.take('isStartedAnew')) return
    storage.set('isStartedAnew', true)
    // A browser that stores nothing would forget that the app has reloaded, and the app would reload forever.
    if (hasUnstoredValues.value) return
    if (!hadInput) return location.reload()
    const stop = watch(currentPage, async page => { if (await reloadWhenIdleOnPage(page)) stop() })
    return
  }
  storage.remove('isStartedAnew')
}
