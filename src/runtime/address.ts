import type { Path, Url } from '#src/runtime/routes.ts'

type Query = Record<string, string | number | boolean | undefined>

/** Every URL with a query is built here, so that its values are encoded. */
export const pageUrl = (path: Path, query: Query = {}): Url => {
  const pairs = Object.entries(query).flatMap(([name, value]) => value === undefined ? [] : [`${name}=${encodeURIComponent(value)}`])
  return pairs.length ? `${path}?${pairs.join('&')}` : path
}

/** Returns the text unchanged if it can't be decoded. */
export const decodeIfPossible = (text: string) => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Skips empty pairs, as in "a=1&&b=2". */
const parseQuery = (query: string) => {
  const options: Record<string, string> = {}
  for (const pair of query.split('&')) {
    const [, name, value = ''] = /^([^=]+)=?(.*)$/s.exec(pair) ?? []
    if (name) options[name] = decodeIfPossible(value)
  }
  return options
}

export const parseUrl = (url: string) => {
  const queryStart = url.indexOf('?')
  const path = decodeIfPossible(queryStart < 0 ? url : url.slice(0, queryStart)).replace(/^\/+/, '')
  return { path, options: queryStart < 0 ? {} : parseQuery(url.slice(queryStart + 1)) }
}
