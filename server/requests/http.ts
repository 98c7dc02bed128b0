import type { z } from 'zod'
import type { LanguageTag } from '#model/language.ts'
import type { Reply } from '#model/reply.ts'
import type { Db } from '#server/data/db.ts'
import type { Access, Caller } from '#server/requests/access.ts'
import type { Submission } from '#server/requests/submission.ts'
import { hiddenCostFields, setFieldsToZero } from '#server/requests/hiddenCosts.ts'
import { addOperatorNames } from '#server/requests/operatorNames.ts'
import type { Services } from '#server/requests/services.ts'

/** A request, as handlers get it. They read and write only records with the caller's `StoreID`. */
export interface Call extends Caller {
  db: Db
  now: Date
  params: Record<string, string>
  services: Services
  /** Runs a task after the request was saved, for what can't be undone, such as sending a text message. */
  whenSaved: (task: () => unknown) => void
  /** The sign-in token that came with the request. */
  token: string
  /** For limits on callers without a sign-in. */
  callerIP: string
  /** Identifies a phone on which people have signed in before; empty if the app sends none. */
  phoneSecret: string
  /** The language of the caller's phone. */
  language: LanguageTag
  /** Missing if the phone sent no id for it. */
  submission?: Submission
}

interface HandlingOptions {
  /** Reads a lot and writes nothing. Runs in a separate process, so that no sale waits for it. */
  isSlowRead?: boolean
  /** The handler waits for something, such as a text message being sent, so it opens its own transactions. */
  isAsync?: boolean
  /** The body is a text that is never parsed as JSON. */
  rawText?: boolean
  /** The body is a form with one file. The handler gets the path of the stored file. */
  takesFile?: boolean
  /**
   * Begins a new data set. If its reply gets lost, the app sends the request again, still with the id of the old data set,
   * so this endpoint accepts old ones.
   */
  startsNewDataSet?: boolean
  /** Everybody who may call this endpoint sees its profits, even without the right to see profits elsewhere. */
  showsProfit?: boolean
}

export type RouteOptions = Access & HandlingOptions

type ReplyOrPromise = Reply | Promise<Reply>

export type Route = RouteOptions & {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  path: string
  body?: z.ZodType
  run: (call: Call, body: unknown) => ReplyOrPromise
}

/** Adds the operators' names to replies, and sets costs to 0 that the caller may not see. */
const createRoute = (method: Route['method'], path: string, options: RouteOptions, run: Route['run'], body?: z.ZodType): Route => ({
  ...options, method, path, body,
  run: (call, value) => {
    const reply = run(call, value)
    // Async handlers return neither costs to hide nor operators whose names are missing.
    if (reply instanceof Promise) return reply
    if (!options.showsProfit) setFieldsToZero([reply.Data, reply.Total], hiddenCostFields(call))
    addOperatorNames(call.db, reply.Data)
    return reply
  },
})

export const get = (path: string, run: (call: Call) => ReplyOrPromise, options: RouteOptions) => createRoute('GET', path, options, run)
export const del = (path: string, run: (call: Call) => ReplyOrPromise, options: RouteOptions) => createRoute('DELETE', path, options, run)

const createRouteFactory = (method: Route['method']) =>
  <Body extends z.ZodType>(path: string, body: Body, run: (call: Call, body: z.infer<Body>) => ReplyOrPromise, options: RouteOptions) =>
    createRoute(method, path, options, (call, value) => run(call, body.parse(value)), body)

export const post = createRouteFactory('POST')
export const put = createRouteFactory('PUT')
export const delWithBody = createRouteFactory('DELETE')
