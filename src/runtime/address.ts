import type { Path, Url } from '#src/runtime/routes.ts'

type Query = Record<string, string | number | boolean | undefined>

/** Builds a page's address; the only place where values enter a query. */
export const pageUrl = (path: Path, query: Query = {}): Url => {
  const pairs = Object.entries(query).flatMap(([name, value]) => value === undefined ? [] : [`${name}=${encodeURIComponent(value)}`])
  return pairs.length ? `${path}?${pairs.join('&')}` : path
}

/** What can't be decoded stays as it is. */
export const decode = (text: string) => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Reads a query; empty pairs, as in "a=1&&b=2", are passed over. */
const parseQuery = (query: string) => {
  const options: Record<string, string> = {}
  for (const pair of query.split('&')) {
    const [, name, value = ''] = /^([^=]+)=?(.*)$/s.exec(pair) ?? []
    if (name) options[name] = decode(value)
  }
  return options
}

/** Splits an address into the route and its query. */
export const parseUrl = (url: string) => {
  const cut = url.indexOf('?')
  const path = decode(cut < 0 ? url : url.slice(0, cut)).replace(/^\/+/, '')
  return { path, options: cut < 0 ? {} : parseQuery(url.slice(cut + 1)) }
}
