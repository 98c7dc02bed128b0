import { shallowReactive } from 'vue'
import type { Reply } from '#model/reply.ts'
import { errorText } from '#src/datas/http.ts'
import { useAutoRefresh } from '#src/runtime/pages.ts'
import { onNewDay } from '#src/runtime/today.ts'
import { txt } from '#src/utils/txt.ts'

export interface ServerData<T> {
  data?: T
  /** Why there is no data. */
  trouble?: string
  /** Reads other data, for example after another period was chosen. */
  load: () => Promise<void>
}

/** Milliseconds for which the old data stays visible while other data is loading, so that a quick reply doesn't make the page flicker. */
const clearDelay = 150

/**
 * Data from the server, such as a report for a chosen period, that refreshes itself while the page is shown. Only the reply
 * to the latest request counts. If a refresh gets no reply, the old data stays.
 */
export const useServerData = <T>(read: () => Promise<Reply<T>>) => {
  let latestRequest = 0
  let clearTimer: ReturnType<typeof setTimeout> | undefined
  /** Whether `data` belongs to an earlier choice, such as another period, or to none. */
  let isOutdated = true
  // A period such as "this month" now includes another day.
  onNewDay(() => { isOutdated = true })

  const refresh = async () => {
    const thisRequest = ++latestRequest
    const reply = await read()
    if (thisRequest !== latestRequest) return
    clearTimeout(clearTimer)
    if (reply.ret || isOutdated) result.data = reply.ret === 200 ? reply.Data : undefined
    if (reply.ret) isOutdated = false
    result.trouble = result.data ? undefined : errorText(reply, txt('加载失败'))
  }

  const result: ServerData<T> = shallowReactive({
    load: () => {
      clearTimeout(clearTimer)
      clearTimer = setTimeout(() => { result.data = undefined }, clearDelay)
      result.trouble = undefined
      isOutdated = true
      return refresh()
    },
  })
  useAutoRefresh(refresh)
  return result
}
