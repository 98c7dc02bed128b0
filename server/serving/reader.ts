import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { dirname, join } from 'node:path'
import { callerKey } from '#server/accounts/rateLimits.ts'
import type { Call } from '#server/requests/http.ts'
import { createFairQueue } from '#server/requests/fairQueue.ts'

/** A request that only reads, as it travels to the process beside the counter. */
export interface ReadRequest extends Omit<Call, 'db' | 'services' | 'whenSaved'> {
  /** Method and path of its route. */
  route: string
  raw: string | Buffer
}

/** What the process sends back: the reply as it is written, or what went wrong. */
export type ReadResult = { reply: string } | { error: unknown }

/** The system gets its memory back once nobody has looked at figures for so long. */
const maxIdleReaderTime = 600_000

/**
 * Answers what reads for long, such as reports over years, in a process with a connection of its own,
 * so that nobody waits at the counter meanwhile. One after the other; who no longer waits is passed over.
 */
export const startReader = (file: string, maxIdle = maxIdleReaderTime) => {
  let reader: ChildProcess | undefined
  let idleTimer: NodeJS.Timeout | undefined
  const inTurn = createFairQueue(1)

  const env = {
    ...process.env,
    // Whoever looks at the first figures waits for the process: it starts sooner when its program is kept compiled.
    NODE_COMPILE_CACHE: join(dirname(file), 'compiled'),
    // While its files are watched, Node would tell of each one that it reads, among the answers.
    WATCH_REPORT_DEPENDENCIES: undefined,
  }
  const start = () => {
    const started = fork(new URL('./readerProcess.ts', import.meta.url), [file], { env, serialization: 'advanced' })
    // The system may end it at any time: whoever waits is told, and the next question starts another one.
    return started
      .on('exit', () => started.emit('error', new Error('The reader ended before it answered')))
      .on('error', () => { if (reader === started) reader = undefined })
  }

  const ask = async (question: ReadRequest): Promise<string> => {
    clearTimeout(idleTimer)
    reader ??= start()
    reader.send(question)
    const [found]: ReadResult[] = await once(reader, 'message')
    idleTimer = setTimeout(() => {
      // It ends by itself once nobody can ask it anything.
      reader?.disconnect()
      reader = undefined
    }, maxIdle).unref()
    if (!found || 'error' in found) throw found?.error
    return found.reply
  }

  return (question: ReadRequest, isGone: () => boolean) => inTurn(callerKey(question), () => isGone() ? '' : ask(question))
}
