import { onUnmounted, ref } from 'vue'
import { storage } from '#src/runtime/storage.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** When the last text message with a verification code was sent, in milliseconds. */
    startTime: number
  }
}

const waitSeconds = 60

/**
 * Counts down until the user may request another verification code. The countdown continues on other pages and after a
 * reload; with `isPageOnly`, it belongs to this page alone.
 */
export const useSmsCountdown = ({ isPageOnly = false, resumes = true } = {}) => {
  let startedAt = 0
  /** Seconds left; 0 = a code can be requested. */
  const time = ref(0)
  let tickTimer: ReturnType<typeof setTimeout> | undefined

  const tick = () => {
    const left = waitSeconds - Math.floor((Date.now() - (isPageOnly ? startedAt : storage.get('startTime') ?? 0)) / 1000)
    // If more than a minute is left, the phone's clock was set back. Don't make the user wait then.
    time.value = left > waitSeconds ? 0 : Math.max(left, 0)
    if (time.value) tickTimer = setTimeout(tick, 1000)
    else if (!isPageOnly) storage.remove('startTime')
  }

  if (resumes && !isPageOnly) tick()
  onUnmounted(() => clearTimeout(tickTimer))

  return {
    time,
    start: () => {
      clearTimeout(tickTimer)
      startedAt = Date.now()
      if (!isPageOnly) storage.set('startTime', startedAt)
      tick()
    },
    stop: () => {
      clearTimeout(tickTimer)
      time.value = 0
    },
  }
}
