import { pinyin } from 'pinyin-pro'

const known = new Map<string, string>()

/** The pinyin initials of a text in capitals: "重庆火锅" gives "CQHG", other characters stay. */
export const initials = (text: string) => {
  let letters = known.get(text)
  if (letters === undefined) {
    letters = pinyin(text, { pattern: 'first', toneType: 'none', type: 'array' }).join('').toUpperCase()
    known.set(text, letters)
  }
  return letters
}

/** Finds by pinyin initials when the search holds a Latin letter or "_", else by the text itself. */
export const queryFilter = <K extends PropertyKey, T extends Partial<Record<K, unknown>>>(list: T[], [field]: [K, ...K[]], search: string) => {
  const byInitials = /[a-z_]/i.test(search)
  const wanted = byInitials ? search.toUpperCase() : search
  return list.filter(item => {
    const text = String(item[field] ?? '')
    return (byInitials ? initials(text) : text).includes(wanted)
  })
}

export interface InitialGroup<T> {
  tag: string
  textArray: T[]
}

/** Groups a list from A to Z by the first letter of a field; "#" comes first and holds what begins with no letter. */
export const groupByInitial = <K extends PropertyKey, T extends Partial<Record<K, unknown>>>(list: T[], field: K): InitialGroup<T>[] => {
  const groups = new Map<string, T[]>()
  for (const item of list) {
    const [tag = '#'] = /^[A-Z]/.exec(initials(String(item[field] ?? ''))) ?? []
    groups.set(tag, [...groups.get(tag) ?? [], item])
  }
  return [...groups].map(([tag, textArray]) => ({ tag, textArray })).sort((a, b) => a.tag < b.tag ? -1 : 1)
}
