import { isAnythingOpen } from '#src/runtime/covers.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { say } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/written.ts'

/** The running build's own name. This file's name holds a digest of all pages, so that each build has another one. */
const build = import.meta.url.slice(import.meta.url.lastIndexOf('/') + 1)

/** Whether the server has another build by now than the one that runs here. */
const isOutdated = async () => {
  const start = await fetch(location.pathname, { cache: 'no-store' })
  return start.ok && !(await start.text()).includes(build)
}

/** After an update the old pages' files are gone: the app starts anew when it misses one, and the open pages come back with all that was typed. */
export const followUpdates = () => addEventListener('vite:preloadError', async () => {
  if (await isOutdated().catch(() => false) && !isAnythingOpen()) location.reload()
})

/** Loads a part of the app that is needed only now. When the network doesn't bring it, it says so, and the next tap tries again. */
export const bring = async <T>(load: () => Promise<T>) => {
  try {
    return await load()
  } catch {
    showToast(say(txt('网络异常，请稍后再试')))
  }
}
