import { ZodError, type z } from 'zod'
import { filled, type Reply } from '#model/reply.ts'
import { rolejudge } from '#model/rights.ts'
import type { Caller } from '#server/accounts/sessions.ts'
import type { Db } from '#server/db.ts'
import { hiddenFrom, hide } from '#server/hiddenCosts.ts'
import type { Services } from '#server/services.ts'
import type { StoreSeeds } from '#server/stores/seeds.ts'

/** What a handler knows of a request. Every read and write stays inside the caller's `StoreID`. */
export interface Call extends Caller {
  db: Db
  now: Date
  params: Record<string, string>
  services: Services
  /** What a new store starts with. */
  seeds: StoreSeeds
  /** Does something that can't be taken back, such as sending a message, after the request was saved. */
  whenSaved: (task: () => unknown) => void
  /** The sign-in token that the request carried. */
  token: string
  /** Where the request comes from, for limits against strangers. */
  address: string
  /** The secret by which the phone that asks is known again; empty when it shows none. */
  phone: string
}

/** Who may call an address: each one says it. */
type Access =
  /** Served without a sign-in. */
  | { open: true }
  /** Signed in, with or without a store; all others work in the caller's store. */
  | { storeless: true }
  /** Whoever has a role in the store. */
  | { everyone: true }
  /** Whoever holds the permission, or one of several; owners and store masters pass. */
  | { right: number | readonly number[] }
  /** Only the store's owner, or owner and masters. */
  | { only: 'owner' | 'master' }

export const everyone = { everyone: true } as const

interface Handling {
  /** Reads much and writes nothing: answered beside the counter, so that no sale waits for it. */
  reads?: boolean
  /** The handler waits for something: it opens its own transactions. */
  waits?: boolean
  /** The body is a text that is never read as JSON. */
  rawText?: boolean
  /** The body is a form with one file; the handler gets the file's content. */
  file?: boolean
  /** The page behind it shows profits to whoever may open it. */
  showsProfit?: boolean
}

export type Guard = Access & Handling

export type Route = Guard & {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  path: string
  body?: z.ZodType
  run: (call: Call, body: unknown) => Reply | Promise<Reply>
}

type Answer = Reply | Promise<Reply>

/** An address whose answer holds no costs but for those who are shown them. */
const route = (method: Route['method'], path: string, guard: Guard, run: Route['run'], body?: z.ZodType): Route => ({
  ...guard, method, path, body,
  run: (call, value) => {
    const answer = run(call, value)
    // Nothing that takes its time tells a cost.
    if (!(answer instanceof Promise) && !guard.showsProfit) hide([answer.Data, answer.Total], hiddenFrom(call))
    return answer
  },
})

export const get = (path: string, run: (call: Call) => Answer, guard: Guard) => route('GET', path, guard, run)
export const del = (path: string, run: (call: Call) => Answer, guard: Guard) => route('DELETE', path, guard, run)

const withBody = (method: Route['method']) =>
  <Body extends z.ZodType>(path: string, body: Body, run: (call: Call, body: z.infer<Body>) => Answer, guard: Guard) =>
    route(method, path, guard, (call, value) => run(call, body.parse(value)), body)

export const post = withBody('POST')
export const put = withBody('PUT')
export const delWith = withBody('DELETE')

export const done = <T>(Data?: T): Reply<T> => ({ ret: 200, Data })
export const created = <T>(Data?: T): Reply<T> => ({ ret: 201, Data })
export const saved = (): Reply => ({ ret: 204 })

/** Ends a request without a trace: whatever it wrote is taken back. */
export class Refusal extends Error {
  readonly reply: Reply
  constructor(reply: Reply) {
    super(reply.Msg ?? `ret ${reply.ret}`)
    this.reply = reply
  }
}

/** A reason in plain words, with a value for each `{}` in it; documents show `Data`, all others `Msg`. */
export const refusal = (reason: string, ret = -1, ...Values: (string | number)[]): Reply => {
  const Msg = filled(reason, Values)
  return { ret, Data: Msg, Msg, ...Values.length && { Text: reason, Values } }
}

/** Refuses, and takes back whatever was written. */
export const refuse = (...reason: Parameters<typeof refusal>): never => {
  throw new Refusal(refusal(...reason))
}

/** What a phone is told of an error that is its own doing; nothing for the server's own errors. */
export const refusalOf = (error: unknown): Reply | undefined => {
  if (error instanceof Refusal) return error.reply
  const isTooLarge = error instanceof RangeError && 'code' in error && error.code === 'ERR_OUT_OF_RANGE'
  if (!isTooLarge && !(error instanceof ZodError)) return undefined
  // A balance that keeps growing leaves at some time what can be counted.
  return isTooLarge ? refusal('数字太大，无法保存', -400) : refusal('提交的内容有误，请检查后重试', -400)
}

export const forbid = () => refuse('没有相关权限', -403)

/** Whether the caller holds a permission; without a number, whether he is owner or master. */
export const may = ({ Role, isMaster, roleStr }: Caller, right?: number) => rolejudge(Role, isMaster, roleStr, right)

/** `shown` is the store that the phone shows, 0 if it doesn't tell: when the answer to its change of store got lost, it still works in the one before. */
export const checkGuard = (route: Guard, call: Call, shown = 0) => {
  if ('open' in route || 'storeless' in route) return
  if (shown && shown !== call.StoreID) refuse('门店已切换，请重新选择门店')
  if (!call.StoreID) refuse('请先进入店铺', -403)
  // Whoever joined by an invitation sees nothing until the owner has given him a role.
  if (!may(call) && !call.roleStr) refuse('老板还没有给您分配权限', -403)
  if ('right' in route && ![route.right].flat().some(right => may(call, right))) forbid()
  if ('only' in route && !(route.only === 'owner' ? call.Role === 1 : may(call))) forbid()
}
