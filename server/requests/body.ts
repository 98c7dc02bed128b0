import { refuse } from '#server/requests/replies.ts'
import { maxBodyDepth, maxValuesPerBody, maxRecordsPerRequest, maxValuesPerList } from '#server/requests/limits.ts'

/** Refuses large and deeply nested bodies, which would keep all other callers waiting. */
export const checkBodyLimits = (body: unknown) => {
  let count = 0
  const check = (value: unknown, depth: number) => {
    if (typeof value !== 'object' || value === null) return
    const parts: unknown[] = Object.values(value)
    const maxParts = typeof parts[0] === 'object' ? maxRecordsPerRequest : maxValuesPerList
    if (parts.length > maxParts) refuse('一次最多提交{}行，请分几次提交', -1, maxParts)
    count += parts.length
    if (depth > maxBodyDepth || count > maxValuesPerBody) refuse('提交的内容有误，请检查后重试', -400)
    for (const part of parts) check(part, depth + 1)
  }
  check(body, 0)
}

const unquote = (text: string) => /^(["'])([\s\S]*)\1$/.exec(text)?.[2] ?? text

/** Returns undefined if the text isn't valid JSON. */
export const tryParseJson = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The app sends JSON, but also bare numbers, and texts in double quotes, in single quotes or in none. */
export const parseJsonOrText = (raw: string, isPlainText = false): unknown => {
  if (isPlainText) return unquote(raw)
  const body = tryParseJson(raw)
  checkBodyLimits(body)
  return body === undefined ? unquote(raw) : body
}
