import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { dirname, join } from 'node:path'
import { callerKey } from '#server/accounts/rateLimits.ts'
import type { Call } from '#server/requests/http.ts'
import { createFairQueue } from '#server/requests/fairQueue.ts'

/** A slow read, as the server sends it to the reader process. */
export interface ReadRequest extends Omit<Call, 'db' | 'services' | 'whenSaved'> {
  /** Method and path, such as "GET /products". */
  route: string
  raw: string | Buffer
}

/** The message that the reader process sends back. `reply` is JSON; `error` is an unexpected error. */
export type ReadResult = { reply: string } | { error: unknown }

/** In milliseconds. The process ends after this time without a request, which frees its memory. */
const maxIdleReaderTime = 600_000

/**
 * Runs slow reads, such as reports over years, one after the other in a process with its own database connection, so that
 * no sale waits for them. A request whose caller has disconnected is skipped.
 */
export const createSlowReadRunner = (file: string, maxIdle = maxIdleReaderTime) => {
  let reader: ChildProcess | undefined
  let idleTimer: NodeJS.Timeout | undefined
  const inTurn = createFairQueue(1)

  const env = {
    ...process.env,
    // Keeps the compiled program on the disk. The process then starts faster, while a user waits for the first report.
    NODE_COMPILE_CACHE: join(dirname(file), 'compiled'),
    // With `--watch`, Node would send a message for each file that the process reads, and the server would take it for a reply.
    WATCH_REPORT_DEPENDENCIES: undefined,
  }
  const start = () => {
    const started = fork(new URL('./readerProcess.ts', import.meta.url), [file], { env, serialization: 'advanced' })
    // The system may end the process at any time. The request that waits for it gets an error, and the next one starts a new process.
    return started
      .on('exit', () => started.emit('error', new Error('The reader ended before it answered')))
      .on('error', () => { if (reader === started) reader = undefined })
  }

  const sendRequest = async (request: ReadRequest): Promise<string> => {
    clearTimeout(idleTimer)
    reader ??= start()
    reader.send(request)
    const [result]: ReadResult[] = await once(reader, 'message')
    idleTimer = setTimeout(() => {
      // Without a connection to the server the process ends by itself.
      reader?.disconnect()
      reader = undefined
    }, maxIdle).unref()
    if (!result || 'error' in result) throw result?.error
    return result.reply
  }

  return (request: ReadRequest, isGone: () => boolean) => inTurn(callerKey(request), () => isGone() ? '' : sendRequest(request))
}
