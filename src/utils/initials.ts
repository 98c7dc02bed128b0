import { pinyin } from 'pinyin-pro'

/** Characters that are read with another letter when they are somebody's family name. */
const familyNames: Partial<Record<string, string>> = { 乐: 'Y', 仇: 'Q', 区: 'O', 单: 'S', 曾: 'Z', 查: 'Z', 繁: 'P', 解: 'X' }

const known = new Map<string, string[]>()

/** The readings of a text; a second one takes it for a person's name. */
const readings = (text: string) => {
  let letters = known.get(text)
  if (!letters) {
    const plain = pinyin(text, { pattern: 'first', toneType: 'none', type: 'array' }).join('').toUpperCase()
    const familyName = text.length > 1 ? familyNames[text.charAt(0)] : undefined
    letters = familyName ? [plain, familyName + plain.slice(1)] : [plain]
    known.set(text, letters)
  }
  return letters
}

/** The pinyin initials of a text in capitals: "重庆火锅" gives "CQHG", other characters stay. */
export const initials = (text: string) => readings(text)[0] ?? ''

/** Reads a long list in small pieces while nobody waits, so that the first letter typed finds it ready. */
const prepare = async (texts: string[]) => {
  for (let start = 0; start < texts.length; start += 200) {
    texts.slice(start, start + 200).forEach(readings)
    await new Promise(next => setTimeout(next))
  }
}

/** Finds by pinyin initials when the search holds a Latin letter or "_", else by the text itself. */
export const queryFilter = <K extends PropertyKey, T extends Partial<Record<K, unknown>>>(list: T[], [field]: [K, ...K[]], search: string) => {
  const textOf = (item: T) => String(item[field] ?? '')
  if (!search) void prepare(list.map(textOf))
  if (!/[a-z_]/i.test(search)) return list.filter(item => textOf(item).includes(search))
  const letters = search.toUpperCase()
  return list.filter(item => readings(textOf(item)).some(reading => reading.includes(letters)))
}

export interface InitialGroup<T> {
  tag: string
  textArray: T[]
}

/** Groups a list from A to Z by the first letter of a field; "#" comes first and holds what begins with no letter. */
export const groupByInitial = <K extends PropertyKey, T extends Partial<Record<K, unknown>>>(list: T[], field: K): InitialGroup<T>[] => {
  const groups = new Map<string, T[]>()
  for (const item of list) {
    const [tag = '#'] = /^[A-Z]/.exec(readings(String(item[field] ?? '')).at(-1) ?? '') ?? []
    const group = groups.get(tag)
    if (group) group.push(item)
    else groups.set(tag, [item])
  }
  return [...groups].map(([tag, textArray]) => ({ tag, textArray })).sort((a, b) => a.tag < b.tag ? -1 : 1)
}
