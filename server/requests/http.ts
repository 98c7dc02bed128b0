import type { z } from 'zod'
import type { LanguageTag } from '#model/language.ts'
import type { Reply } from '#model/reply.ts'
import type { Db } from '#server/data/db.ts'
import type { Access, Caller } from '#server/requests/access.ts'
import type { Submission } from '#server/requests/submission.ts'
import { hiddenFields, zeroFields } from '#server/requests/hiddenCosts.ts'
import { addOperatorNames } from '#server/requests/operatorNames.ts'
import type { Services } from '#server/requests/services.ts'

/** What a handler knows of a request. Every read and write stays inside the caller's `StoreID`. */
export interface Call extends Caller {
  db: Db
  now: Date
  params: Record<string, string>
  services: Services
  /** Does something that can't be taken back, such as sending a message, after the request was saved. */
  whenSaved: (task: () => unknown) => void
  /** The sign-in token that the request carried. */
  token: string
  /** Where the request comes from, for limits against strangers. */
  callerIP: string
  /** The secret by which the phone that asks is known again; empty when it shows none. */
  phoneSecret: string
  /** The language that this phone speaks. */
  language: LanguageTag
  /** What came of the same entry before, and comes of it now. */
  submission?: Submission
}

interface HandlingOptions {
  /** Reads much and writes nothing: answered beside the counter, so that no sale waits for it. */
  isSlowRead?: boolean
  /** The handler waits for something: it opens its own transactions. */
  isAsync?: boolean
  /** The body is a text that is never read as JSON. */
  rawText?: boolean
  /** The body is a form with one file; the handler gets where it lies. */
  takesFile?: boolean
  /** It begins another book: asked again after its answer got lost, it comes from the one before. */
  startsNewBook?: boolean
  /** The page behind it shows profits to whoever may open it. */
  showsProfit?: boolean
}

export type RouteOptions = Access & HandlingOptions

type Answer = Reply | Promise<Reply>

export type Route = RouteOptions & {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  path: string
  body?: z.ZodType
  run: (call: Call, body: unknown) => Answer
}

/** An address whose answer names who made each document, and holds no costs but for those who are shown them. */
const route = (method: Route['method'], path: string, options: RouteOptions, run: Route['run'], body?: z.ZodType): Route => ({
  ...options, method, path, body,
  run: (call, value) => {
    const answer = run(call, value)
    // Nothing that takes its time tells a cost, or names who made a document.
    if (answer instanceof Promise) return answer
    if (!options.showsProfit) zeroFields([answer.Data, answer.Total], hiddenFields(call))
    addOperatorNames(call.db, answer.Data)
    return answer
  },
})

export const get = (path: string, run: (call: Call) => Answer, options: RouteOptions) => route('GET', path, options, run)
export const del = (path: string, run: (call: Call) => Answer, options: RouteOptions) => route('DELETE', path, options, run)

const withBody = (method: Route['method']) =>
  <Body extends z.ZodType>(path: string, body: Body, run: (call: Call, body: z.infer<Body>) => Answer, options: RouteOptions) =>
    route(method, path, options, (call, value) => run(call, body.parse(value)), body)

export const post = withBody('POST')
export const put = withBody('PUT')
export const delWithBody = withBody('DELETE')
