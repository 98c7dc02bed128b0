import { once } from 'node:events'
import { dirname, join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { callerName } from '#server/accounts/attempts.ts'
import type { Call } from '#server/http.ts'
import { takingTurns } from '#server/turns.ts'

/** A request that only reads, as it travels to the thread beside the counter. */
export interface Question extends Omit<Call, 'db' | 'services' | 'seeds' | 'whenSaved'> {
  /** Method and path of its route. */
  route: string
  raw: string
}

/** What the thread sends back: the reply as it is written, or what went wrong. */
export type Found = { reply: string } | { error: unknown }

/** Its memory is given back once nobody has looked at figures for so long. */
const patience = 600_000

/**
 * Answers what reads for long, such as reports over years, in a thread with a connection of its own,
 * so that nobody waits at the counter meanwhile. One after the other; who no longer waits is passed over.
 */
export const startReader = (file: string) => {
  let thread: Worker | undefined
  let rest: NodeJS.Timeout | undefined
  const inTurn = takingTurns(1)

  // Whoever looks at the first figures waits for the thread: it starts in half the time when its program is kept compiled.
  const env = { ...process.env, NODE_COMPILE_CACHE: join(dirname(file), 'compiled') }
  const start = () =>
    new Worker(new URL('./readerThread.ts', import.meta.url), { workerData: file, env, resourceLimits: { maxYoungGenerationSizeMb: 4 } })
      .on('error', () => { thread = undefined })

  const ask = async (question: Question): Promise<string> => {
    clearTimeout(rest)
    thread ??= start()
    thread.postMessage(question)
    const [found]: Found[] = await once(thread, 'message')
    rest = setTimeout(() => {
      void thread?.terminate()
      thread = undefined
    }, patience).unref()
    if (!found || 'error' in found) throw found?.error
    return found.reply
  }

  return (question: Question, isGone: () => boolean) => inTurn(callerName(question), () => isGone() ? '' : ask(question))
}
