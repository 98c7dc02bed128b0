import { shallowReactive } from 'vue'
import type { Reply } from '#model/reply.ts'
import { errorText } from '#src/datas/http.ts'
import { useAutoRefresh } from '#src/runtime/pages.ts'
import { onNewDay } from '#src/runtime/today.ts'
import { txt } from '#src/utils/txt.ts'

export interface ServerData<T> {
  data?: T
  /** Why there is none. */
  trouble?: string
  /** Asks something else. */
  load: () => Promise<void>
}

/**
 * So long, in milliseconds, the last answer stands while that to another question is on its way:
 * a quick one takes its place without a flicker.
 */
const clearDelay = 150

/**
 * What the server answers to a question that changes, such as a report for its period, kept fresh while its page is shown. Only the answer
 * to the last one counts. While none comes to the same question, the one before stays.
 */
export const useServerData = <T>(read: () => Promise<Reply<T>>) => {
  let latestRequest = 0
  let clearTimer: ReturnType<typeof setTimeout> | undefined
  /** What stands there, if anything, answers another question. */
  let isOutdated = true
  // This month goes on with the day.
  onNewDay(() => { isOutdated = true })

  const refresh = async () => {
    const thisRequest = ++latestRequest
    const reply = await read()
    if (thisRequest !== latestRequest) return
    clearTimeout(clearTimer)
    if (reply.ret || isOutdated) answer.data = reply.ret === 200 ? reply.Data : undefined
    if (reply.ret) isOutdated = false
    answer.trouble = answer.data ? undefined : errorText(reply, txt('加载失败'))
  }

  const answer: ServerData<T> = shallowReactive({
    load: () => {
      clearTimeout(clearTimer)
      clearTimer = setTimeout(() => { answer.data = undefined }, clearDelay)
      answer.trouble = undefined
      isOutdated = true
      return refresh()
    },
  })
  useAutoRefresh(refresh)
  return answer
}
