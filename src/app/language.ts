import { readonly, shallowRef } from 'vue'
import Locale from 'vant/es/locale'
import type { LanguageTag } from '#model/language.ts'
import { walkInNames, defaultAccounts, defaultUnits, mainWarehouseName } from '#model/defaultNames.ts'
import { foldForSearch, isUyghur, isRightToLeft, removeAccents, addDirectionMarks } from '#model/textNormalization.ts'
import { fillPlaceholders } from '#model/reply.ts'
import { storage } from '#src/runtime/storage.ts'
import { setTranslator } from '#src/runtime/translate.ts'
import { languageMap as sentences } from '#src/static/lang/zh_CN.ts'
import { formatNumber, setLargeNumberFormat, type LargeNumberFormat } from '#src/utils/numbers.ts'
import { asWritten } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    Language: string
  }
}

interface Language {
  name: string
  /** The code that the phone stores. */
  value: string
  /** For the page's `lang` attribute. */
  tag: LanguageTag
  hasWordSpaces?: true
  rightToLeft?: true
  large: LargeNumberFormat
  /** Dates have the day before the month. */
  dayFirst?: true
  load: () => Promise<{ languageMap: Record<string, string> }>
}

const chinese: Language = {
  name: asWritten('简体中文'),
  value: 'zh_CN',
  tag: 'zh-CN',
  large: { unit: 10_000, name: asWritten('万') },
  load: async () => ({ languageMap: sentences }),
}

const thousands: LargeNumberFormat = { unit: 1000, name: 'K' }
/** In đồng, a day's sales are millions, so amounts are shown in full up to a billion. */
const millions = { unit: 1_000_000, inFullTo: 1_000_000_000 }

/** In the order of the language picker. The texts in the code are Simplified Chinese, so the Chinese pack has only long messages. */
export const languageList: Language[] = [
  chinese,
  {
    name: asWritten('繁体中文'), value: 'zh_TW', tag: 'zh-TW', large: { unit: 10_000, name: asWritten('萬') },
    load: () => import('#src/static/lang/zh_TW.ts'),
  },
  {
    name: 'English', value: 'en_US', tag: 'en', hasWordSpaces: true, large: { ...millions, name: 'M' },
    load: () => import('#src/static/lang/en_US.ts'),
  },
  {
    name: 'ئۇيغۇر تىلى', value: 'zh_UEY', tag: 'ug', hasWordSpaces: true, rightToLeft: true, large: thousands,
    load: () => import('#src/static/lang/zh_UEY.ts'),
  },
  {
    name: 'Tiếng Việt', value: 'vi_VN', tag: 'vi', hasWordSpaces: true, dayFirst: true, large: { ...millions, name: 'tr', withoutCents: true },
    load: () => import('#src/static/lang/vi_VN.ts'),
  },
]

const languageCode = shallowRef(chinese.value)
const chineseWords = new Map(Object.entries(sentences))
const translations = shallowRef(chineseWords)

/** The code of the current language. Components that use it or `translateTxt` update when it changes. */
export const language = readonly(languageCode)

/** A text without a translation stays Chinese. */
export const translateTxt = (text: string) => translations.value.get(text) || chineseWords.get(text) || text

/** Translates the `text` of each choice. */
export const choicesTxt = <T extends { text: string }>(choices: readonly T[]): T[] =>
  choices.map(choice => ({ ...choice, text: translateTxt(choice.text) }))

/** For what stays Chinese in every language, such as pictures to share. */
export const chineseTxt = (text: string) => chineseWords.get(text) ?? text

export const getLanguage = () => languageList.find(({ value }) => value === languageCode.value) ?? chinese

setTranslator(translateTxt, () => getLanguage().tag)

/**
 * The colon between a label and its value. `chinese` is the one for languages without blanks between words; some pages need
 * a narrow one.
 */
export const colonTxt = (chinese = '：') => getLanguage().hasWordSpaces ? ': ' : chinese

/**
 * A label with its colon, if the value stands in an element of its own. Use `detailTxt` if both are in the same text: it
 * keeps amounts and dates in the right order in Uyghur.
 */
export const labelTxt = (text: string, colon?: string) => translateTxt(text) + colonTxt(colon)

/** A value with its label, such as 规格：5L. */
export const detailTxt = (name: string, value?: string | number, colon?: string) => labelTxt(name, colon) + isolatedTxt(value)

/** Names that every store has from the start, as stored: in Chinese. */
export const builtInNames: readonly string[] = [
  ...Object.values(walkInNames),
  mainWarehouseName,
  ...defaultAccounts.map(account => account.SettleAccountName),
]

/**
 * A name from a record. Names that every store has from the start are translated; those that people typed are only shortened
 * to `length` Chinese characters.
 */
export const nameTxt = (name = '', length = Infinity) => builtInNames.includes(name) ? translateTxt(name) : textOverflow(name, length)

/** The characters by which names are compared: without case, blanks and hyphens. */
const comparableLetters = (text: string) => [...text.normalize('NFKC').toLowerCase().replaceAll('-', '')].filter(foldForSearch)
/** Whether a typed letter matches: "a" also matches "à", but "à" doesn't match "a". */
const matchesLetter = (typed: string, letter = '') => foldForSearch(typed) === foldForSearch(letter) && (typed === letter || typed === removeAccents(typed))

/**
 * Returns the names in which a word begins with `search`, so that a search for the customer Hà doesn't find "Khách lẻ". Each
 * Chinese character is a word. The names are stored in Chinese, so they are compared as `translateName` shows them.
 */
export const searchNames = (search: string, names: readonly string[] = builtInNames, translateName: (name: string) => string = nameTxt) => {
  const wanted = comparableLetters(search)
  return wanted.length ? names.filter(name => {
    const words = translateName(name).split(/[ -]|(?=\p{Script=Han})/u)
    return words.some((_, at) => {
      const text = comparableLetters(words.slice(at).join(''))
      return wanted.every((typed, index) => matchesLetter(typed, text[index]))
    })
  }) : []
}

const unitWords = new Map(Object.entries(defaultUnits))

/** A unit's name, translated if every store has the unit from the start. */
export const unitTxt = (name = '') => {
  const storedText = unitWords.get(name)
  return storedText ? translateTxt(storedText) : name
}

/** A quantity with its unit, such as 2瓶 or 2 bottle. */
export const quantityTxt = (count: string | number, unit?: string) => {
  const [figure, unitName] = [typeof count === 'number' ? formatNumber(count) : count, unitTxt(unit)]
  return unitName && getLanguage().hasWordSpaces ? isolatedTxt(`${figure} ${unitName}`) : `${figure}${unitName}`
}

/** A text with an addition in brackets, such as 货品(3) or Goods (3). */
export const bracketTxt = (text: string, more: string | number) => `${text}${getLanguage().hasWordSpaces ? ' ' : ''}(${isolatedTxt(more)})`

/** Characters from this code on, such as Chinese ones, are twice as wide as Latin letters. */
const firstWideCode = 0x2e80

/** Whether the end of a text takes no more room than the "..." in its place. */
const fitsIntoEllipsis = (rest: string) => rest.length <= 3 && [...rest].every(letter => letter.charCodeAt(0) < firstWideCode)

/**
 * Shortens a text to this number of Chinese characters, and adds "..."; letters and digits count half. Languages with blanks
 * between words get the whole text: there the page shows as much as fits.
 */
export const textOverflow = <T extends string | undefined>(text: T, characters: number) => {
  if (getLanguage().hasWordSpaces) return text
  const whole: string = text ?? ''
  let shown = ''
  let room = characters * 2
  for (const letter of whole) {
    room -= (letter.codePointAt(0) ?? 0) < firstWideCode ? 1 : 2
    if (room < 0) return fitsIntoEllipsis(whole.slice(shown.length)) ? text : `${shown}...`
    shown += letter
  }
  return text
}

/**
 * The direction in which a text runs. Isolated parts don't count, since they have their own. Texts that mix Chinese and
 * Uyghur always run from right to left if the app is in Uyghur.
 */
export const textDirectionOf = (text: string) => {
  const withoutIsolated = text.replace(/[\u2067\u2068].*?\u2069/gsu, '')
  return isRightToLeft(withoutIsolated) || getLanguage().rightToLeft && isUyghur(withoutIsolated) ? 'rtl' : 'ltr'
}

const isolateStart = { rtl: '\u2067', ltr: '\u2068' }

/**
 * Puts invisible marks around a name, number or other part of a text, so that it keeps its own direction. Uyghur names need
 * this in every language: otherwise they change the order of the text beside them, and of their own numbers.
 */
export const isolatedTxt = (piece: string | number = '') => {
  const text = typeof piece === 'number' ? formatNumber(piece) : piece
  const needsIsolation = text !== '' && getLanguage().rightToLeft || isUyghur(text)
  return needsIsolation ? `${isolateStart[textDirectionOf(text)]}${addDirectionMarks(text)}\u2069` : text
}

/** Joins short facts in one line, each in its own direction. Missing ones are left out. */
export const factsTxt = (...facts: (string | undefined)[]) => facts.flatMap(fact => fact ? isolatedTxt(fact) : []).join(' · ')

/** Such as the two warehouses of a transfer. Runs from left to right in every language, as the arrow does. */
export const fromToTxt = (from: string, to: string) => isolatedTxt(`${isolatedTxt(from)} → ${isolatedTxt(to)}`)

/** Names, followed by what is wrong with them, such as "Glue, Tape: no longer sold". */
export const prefixNamesTxt = (names: readonly string[], text: string) =>
  names.map(isolatedTxt).join(getLanguage().hasWordSpaces ? ', ' : ',') + colonTxt(',') + translateTxt(text)

/** Translates a sentence, and puts the values into its places `{}`. */
export const fillTxt = (text: string, ...values: (string | number)[]) =>
  fillPlaceholders(translateTxt(text), values.map(isolatedTxt)).trim()

/** Texts inside the components of the UI library. */
const uiLibraryTexts = () => ({
  cancel: translateTxt('取消'),
  confirm: translateTxt('确认'),
  loading: translateTxt('加载中...'),
  vanPullRefresh: { pulling: translateTxt('下拉即可刷新...'), loosing: translateTxt('释放即可刷新...') },
})

const applyLanguage = async (value: string) => {
  const { tag, large, load } = languageList.find(entry => entry.value === value) ?? chinese
  const { languageMap } = await load()
  translations.value = new Map(Object.entries(languageMap))
  languageCode.value = value
  setLargeNumberFormat(large)
  document.documentElement.lang = tag
  Locale.add({ 'zh-CN': uiLibraryTexts() })
}

let pendingChange: Promise<void> = Promise.resolve()

/** Switches the language without storing the choice. A second call waits for the first, so that the last choice wins. */
export const activateLanguage = (value: string) => {
  pendingChange = pendingChange.catch(() => {}).then(() => applyLanguage(value))
  return pendingChange
}

/** The phone's own language, if the app has it. */
const phoneLanguage = () => {
  const [phoneTag = ''] = navigator.languages
  const tag = /^zh-(TW|HK|MO|Hant)/i.test(phoneTag) ? 'zh-TW' : phoneTag.split('-')[0]
  return languageList.find(entry => entry.tag === tag)?.value
}

/**
 * For guests, who only read one page: stores nothing. Resolves to false if their language couldn't be loaded, and the page
 * is in Chinese.
 */
export const initGuestLanguage = () => activateLanguage(storage.get('Language') ?? phoneLanguage() ?? chinese.value)
  .then(() => true, () => activateLanguage(chinese.value).then(() => false))

/**
 * Sets the language that was chosen last; the app calls it before it draws its first page. People who came by a link and
 * have never chosen a language get the phone's own, others Chinese.
 */
export const initLanguage = async (defaultsToPhoneLanguage = false) => {
  const chosen = storage.get('Language') || defaultsToPhoneLanguage && phoneLanguage() || chinese.value
  storage.set('Language', chosen)
  await activateLanguage(chosen).catch(() => activateLanguage(chinese.value))
}
