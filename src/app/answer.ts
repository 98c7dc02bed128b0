import { shallowReactive } from 'vue'
import type { Reply } from '#model/reply.ts'
import { troubleOf } from '#src/datas/http.ts'
import { txt } from '#src/utils/written.ts'

export interface Answer<T> {
  data?: T
  /** Why there is none. */
  trouble?: string
  /** Asks anew. */
  load: () => Promise<void>
}

/** So long, in milliseconds, the last answer stands while the next one is on its way: a quick one takes its place without a flicker. */
const patience = 150

/** What the server answers to a question that changes, such as a report for its period. Only the answer to the last one counts. */
export const useAnswer = <T>(read: () => Promise<Reply<T>>) => {
  let run = 0

  const load = async () => {
    const mine = ++run
    answer.trouble = undefined
    const late = setTimeout(() => { if (mine === run) answer.data = undefined }, patience)
    const reply = await read()
    clearTimeout(late)
    if (mine !== run) return
    answer.data = reply.ret === 200 ? reply.Data : undefined
    if (!answer.data) answer.trouble = troubleOf(reply, txt('加载失败'))
  }

  const answer: Answer<T> = shallowReactive({ load })
  return answer
}
