import { onUnmounted, ref } from 'vue'
import { storage } from '#src/runtime/storage.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** When the last SMS code was sent, in milliseconds: its countdown goes on across pages. */
    startTime: number
  }
}

const waitSeconds = 60

/**
 * How long people wait before they may ask for another SMS code. The wait goes on across pages and reloads, unless it is the page's `own`.
 */
export const useSmsCountdown = ({ own = false, resumes = true } = {}) => {
  let begun = 0
  /** Seconds left; 0 = a code may be asked for. */
  const time = ref(0)
  let next: ReturnType<typeof setTimeout> | undefined

  const tick = () => {
    const left = waitSeconds - Math.floor((Date.now() - (own ? begun : storage.get('startTime') ?? 0)) / 1000)
    // More than a minute left: the phone's clock was set back.
    time.value = left > waitSeconds ? 0 : Math.max(left, 0)
    if (time.value) next = setTimeout(tick, 1000)
    else if (!own) storage.remove('startTime')
  }

  if (resumes && !own) tick()
  onUnmounted(() => clearTimeout(next))

  return {
    time,
    start: () => {
      clearTimeout(next)
      begun = Date.now()
      if (!own) storage.set('startTime', begun)
      tick()
    },
    stop: () => {
      clearTimeout(next)
      time.value = 0
    },
  }
}
