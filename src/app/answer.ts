import { shallowReactive } from 'vue'
import type { Reply } from '#model/reply.ts'
import { troubleOf } from '#src/datas/http.ts'
import { keepFresh } from '#src/runtime/pages.ts'
import { onNewDay } from '#src/runtime/today.ts'
import { txt } from '#src/utils/written.ts'

export interface Answer<T> {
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
const patience = 150

/**
 * What the server answers to a question that changes, such as a report for its period, kept fresh while its page is shown. Only the answer
 * to the last one counts. While none comes to the same question, the one before stays.
 */
export const useAnswer = <T>(read: () => Promise<Reply<T>>) => {
  let run = 0
  let late: ReturnType<typeof setTimeout> | undefined
  /** What stands there, if anything, answers another question. */
  let isOther = true
  // This month goes on with the day.
  onNewDay(() => { isOther = true })

  const refresh = async () => {
    const mine = ++run
    const reply = await read()
    if (mine !== run) return
    clearTimeout(late)
    if (reply.ret || isOther) answer.data = reply.ret === 200 ? reply.Data : undefined
    if (reply.ret) isOther = false
    answer.trouble = answer.data ? undefined : troubleOf(reply, txt('加载失败'))
  }

  const answer: Answer<T> = shallowReactive({
    load: () => {
      clearTimeout(late)
      late = setTimeout(() => { answer.data = undefined }, patience)
      answer.trouble = undefined
      isOther = true
      return refresh()
    },
  })
  keepFresh(refresh)
  return answer
}
