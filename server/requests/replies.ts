import { ZodError } from 'zod'
import { numberFieldLabels } from '#model/numberFieldLabels.ts'
import { fillPlaceholders, saysNotFound, type Reply } from '#model/reply.ts'
import { isDiskFullError, ReadLimitError } from '#server/data/db.ts'

export const done = <T>(Data?: T): Reply<T> => ({ ret: 200, Data })
export const created = <T>(Data?: T): Reply<T> => ({ ret: 201, Data })
export const saved = (): Reply => ({ ret: 204 })

/** Ends the request, and undoes everything that it wrote. */
export class Refusal extends Error {
  readonly reply: Reply
  constructor(reply: Reply) {
    super(reply.Msg ?? `ret ${reply.ret}`)
    this.reply = reply
  }
}

/** The values replace the places `{}` in the reason. Pages of documents show `Data`, all others `Msg`. */
export const refusal = (reason: string, ret = -1, ...Values: (string | number)[]): Reply => {
  const Msg = fillPlaceholders(reason, Values)
  return { ret, Data: Msg, Msg, ...Values.length && { Text: reason, Values } }
}

/** Throws, which undoes everything that the request wrote. */
export const refuse = (...reason: Parameters<typeof refusal>): never => {
  throw new Refusal(refusal(...reason))
}

export const isNotFoundError = (error: unknown) => error instanceof Refusal && saysNotFound(error.reply)

/** The message of a validation error for a number above its limit. */
export const tooLarge = 'too large'

const invalidBodyReply = ({ issues }: ZodError): Reply => {
  const large = issues.find(({ message }) => message === tooLarge)
  if (!large) return refusal('提交的内容有误，请检查后重试', -400)
  const Field = numberFieldLabels[String(large.path.findLast(part => typeof part === 'string'))]
  return Field ? { ...refusal('“{}”的数字太大，无法保存', -400, Field), Field } : refusal('数字太大，无法保存', -400)
}

/** Returns undefined for errors of the server itself, for which there is no reason to show. */
export const refusalForError = (error: unknown): Reply | undefined => {
  if (error instanceof Refusal) return error.reply
  if (error instanceof ZodError) return invalidBodyReply(error)
  if (isDiskFullError(error)) return refusal('服务器的硬盘已满，没有保存，请联系管理员')
  if (error instanceof ReadLimitError) return refusal('单据太多，请缩短日期范围')
  // A balance that keeps growing gets too large for a JavaScript number.
  return error instanceof RangeError && 'code' in error && error.code === 'ERR_OUT_OF_RANGE' ? refusal('数字太大，无法保存', -400) : undefined
}
