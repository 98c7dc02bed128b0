import { watch } from 'vue'
import { hasEntries, isAnythingOpen } from '#src/runtime/backButton.ts'
import { isBusy, showToast } from '#src/runtime/dialogs.ts'
import { currentPage, pages, type Page } from '#src/runtime/pages.ts'
import { hasPendingCodes } from '#src/runtime/pressQueue.ts'
import { requestTimeout } from '#src/runtime/settings.ts'
import { hasUnstoredValues, storage } from '#src/runtime/storage.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The app has started anew for something that nobody asked for just then. */
    isStartedAnew: boolean
  }
}

/** Whether somebody has done something since the app started. */
let hadInput = false
export const trackFirstInput = () => {
  for (const kind of ['pointerdown', 'keydown']) addEventListener(kind, () => { hadInput = true }, { capture: true, once: true })
}

/** A network's own notice page answers too: it doesn't start the app. */
const isServerThere = () => fetch(location.pathname, { cache: 'no-store', signal: AbortSignal.timeout(5000) })
  .then(async answer => answer.ok && (await answer.text()).includes('id="settings"')).catch(() => false)

const pause = (milliseconds: number) => new Promise(done => setTimeout(done, milliseconds))

/** Where the browser keeps nothing, what was typed would be gone. */
const wouldLoseEntries = () => hasUnstoredValues.value && pages.some(hasEntries)

/** A word would break off, and the keyboard go. */
const isTyping = () => document.activeElement?.matches('input, textarea') === true

/**
 * The open pages come back with all that was typed. What a reload would break off ends first; whoever has gone on from the page
 * meanwhile doesn't need it. Who leaves the cursor in its field for longer is asked again by his next tap on what is missing, which takes
 * it out. Without a tap since the last start the app doesn't start anew: it might go on so for ever.
 */
const reloadWhenIdle = async (page: Page | undefined) => {
  for (const end = Date.now() + requestTimeout; hadInput && currentPage() === page && Date.now() < end; await pause(50)) {
    if (wouldLoseEntries() || isAnythingOpen() || isBusy() || hasPendingCodes() || isTyping()) continue
    location.reload()
    return true
  }
  return false
}

/**
 * Loads a part of the app that somebody has asked for. Many browsers remember that a file didn't come and never fetch it again,
 * and after an update of the server the old ones are gone: where the server answers, but a second try fails too, the app starts anew.
 */
export const loadChunk = async <T>(load: () => Promise<T>) => {
  const page = currentPage()
  try {
    return await load()
  } catch (trouble) {
    if (!await isServerThere()) throw trouble
  }
  try {
    return await load()
  } catch (trouble) {
    // Once it does, there is nothing to tell any more.
    if (await Promise.race([reloadWhenIdle(page), pause(500).then(() => false)])) return new Promise<never>(() => {})
    throw trouble
  }
}

/** The same for what opens over a page: when the network doesn't bring it, it says so, and the next tap tries again. */
export const tryLoadChunk = async <T>(load: () => Promise<T>) => {
  try {
    return await loadChunk(load)
  } catch {
    showToast(translate(txt('网络异常，请稍后再试')))
  }
}

/**
 * Loads what the start of the app has missed, as soon as the server answers. Where the browser has given the file up, the app starts
 * anew for it, once: at once while nobody has touched it, else when the person has gone on to another page and types nothing there.
 */
export const loadWhenOnline = async (load: () => Promise<unknown>) => {
  while (!await load().then(() => true, () => false)) {
    if (!await isServerThere()) {
      await pause(3000)
      continue
    }
    if (storage.take('isStartedAnew')) return
    storage.set('isStartedAnew', true)
    // Where the browser keeps nothing, it might go on so for ever.
    if (hasUnstoredValues.value) return
    if (!hadInput) return location.reload()
    const stop = watch(currentPage, async page => { if (await reloadWhenIdle(page)) stop() })
    return
  }
  storage.remove('isStartedAnew')
}
