import { foldForSearch, removeAccents } from '#model/textNormalization.ts'
import { asWritten } from '#src/utils/txt.ts'

/**
 * Phones can sort by pinyin, but can't name a character's first letter. So it is found by comparison with the first
 * character of each letter. Phones disagree about the first one of A, so all before B belongs to A.
 */
const { compare } = new Intl.Collator('zh-Hans-u-co-pinyin')
const letters = [...'ABCDEFGHJKLMNOPQRSTWXYZ']
const firstAfterA = [...asWritten('八嚓咑妸发旮哈丌咔垃呣拏噢妑七呥仨他屲夕丫帀')]

/** Characters with several readings, the usual one first: those that are frequent in names of people, places, shops and products. */
const severalReadings = Object.entries({
  乐: 'LY', 仇: 'QC', 会: 'HK', 便: 'BP', 刨: 'PB', 券: 'QJ', 匙: 'CS', 区: 'QO', 卡: 'KQ', 参: 'SC', 单: 'DS', 厦: 'SX', 咖: 'KG', 圈: 'QJ', 堡: 'BP',
  壳: 'KQ', 屏: 'PB', 弹: 'TD', 扒: 'PB', 折: 'ZS', 提: 'TD', 曾: 'ZC', 朝: 'CZ', 术: 'SZ', 校: 'XJ', 查: 'CZ', 泊: 'BP', 炮: 'PB', 番: 'FP', 盛: 'SC',
  石: 'SD', 种: 'ZC', 粘: 'ZN', 系: 'XJ', 繁: 'FP', 纤: 'XQ', 翟: 'ZD', 茄: 'QJ', 藏: 'CZ', 虾: 'XH', 蛤: 'GH', 行: 'HX', 解: 'JX', 调: 'TD', 贾: 'JG',
  重: 'CZ', 长: 'CZ', 降: 'JX',
})

const readingsByCharacter = new Map(severalReadings.map(([character, readings]) => [character, [...readings]]))

/** The first letters of all readings of a Chinese character. Any other character stands for itself, without its accent. */
const findFirstLetters = (character: string) => {
  let readings = readingsByCharacter.get(character)
  if (!readings) {
    const letter = /\p{Script=Han}/u.test(character) && letters[firstAfterA.findLastIndex(first => compare(first, character) <= 0) + 1]
    readings = [letter || removeAccents(character).toUpperCase()]
    readingsByCharacter.set(character, readings)
  }
  return readings
}

/** The pinyin initials in upper case: "重庆火锅" becomes "CQHG". Other letters lose their accents. */
export const initials = (text: string) => Array.from(text, character => findFirstLetters(character)[0]).join('')

/** If the search has a Latin letter or "_", it is compared with the pinyin initials of the names, otherwise with the names themselves. */
export const queryFilter = <T extends { name: string }>(list: readonly T[], search: string) => {
  const typed = removeAccents(search).toUpperCase()
  if (!/[A-Z_]/.test(typed)) return list.filter(({ name }) => foldForSearch(name).includes(foldForSearch(search)))
  const wanted = [...typed]
  return list.filter(({ name }) => {
    const readings = Array.from(name, findFirstLetters)
    return readings.some((_, start) => wanted.every((letter, index) => readings[start + index]?.includes(letter)))
  })
}

interface InitialGroup<T> {
  tag: string
  textArray: T[]
}

/**
 * Groups a list by the first letter of a field, from A to Z. The group "#" comes first: it has the texts that don't begin
 * with a letter.
 */
export const groupByInitial = <K extends PropertyKey, T extends Partial<Record<K, unknown>>>(
  list: readonly T[],
  field: K,
): InitialGroup<T>[] => {
  const groups = new Map<string, T[]>()
  for (const item of list) {
    const [tag = '#'] = /^[A-Z]/.exec(initials(String(item[field] ?? ''))) ?? []
    const group = groups.get(tag)
    if (group) group.push(item)
    else groups.set(tag, [item])
  }
  return [...groups].map(([tag, textArray]) => ({ tag, textArray })).sort((a, b) => a.tag < b.tag ? -1 : 1)
}
