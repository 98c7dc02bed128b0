import { readonly, shallowRef } from 'vue'
import Locale from 'vant/es/locale'
import type { LanguageTag } from '#model/language.ts'
import { walkInNames, defaultAccounts, defaultUnits, mainWarehouseName } from '#model/defaultNames.ts'
import { folded, isUyghur, isRightToLeft, withoutMarks, keepSizesLeftToRight } from '#model/textNormalization.ts'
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
  /** The code under which the choice is stored. */
  value: string
  /** The language's code in web pages. */
  tag: LanguageTag
  /** Words stand apart. */
  hasWordSpaces?: true
  rightToLeft?: true
  large: LargeNumberFormat
  /** Says the day of a month before the month. */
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
/** A day's sales are millions of đồng. */
const millions = { unit: 1_000_000, inFullTo: 1_000_000_000 }

/** In the order in which people choose them. Pages are written in Simplified Chinese, so its pack holds only the long messages. */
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

/** The code of the current language; what is drawn with it or with `translateTxt` follows a change. */
export const language = readonly(languageCode)

/** The text in the current language, or the text itself where its pack has none. */
export const translateTxt = (text: string) => translations.value.get(text) || chineseWords.get(text) || text

/** The same choices with their texts in the current language. */
export const choicesTxt = <T extends { text: string }>(choices: readonly T[]) =>
  choices.map(choice => ({ ...choice, text: translateTxt(choice.text) }))

/** The text in Chinese, for what stays so in every language. */
export const chineseTxt = (text: string) => chineseWords.get(text) ?? text

/** The current language's entry of the list. */
export const getLanguage = () => languageList.find(({ value }) => value === languageCode.value) ?? chinese

setTranslator(translateTxt, () => getLanguage().tag)

/** Stands between a name and its value; some pages write a narrow one in Chinese. */
export const colonTxt = (chinese = '：') => getLanguage().hasWordSpaces ? ': ' : chinese

/**
 * The name of a value that follows in an element of its own:
 * in the same text a sum or a date would be torn in Uyghur, which `detailTxt` prevents.
 */
export const labelTxt = (text: string, colon?: string) => translateTxt(text) + colonTxt(colon)

/** A value with its name before it, such as 规格：5L. */
export const detailTxt = (name: string, value?: string | number, colon?: string) => labelTxt(name, colon) + isolatedTxt(value)

/** Names that every store has from the start, as they are stored. */
export const builtInNames: readonly string[] = [
  ...Object.values(walkInNames),
  mainWarehouseName,
  ...defaultAccounts.map(account => account.SettleAccountName),
]

/**
 * A name from a record: those that every store has from the start are translated.
 * Those that people typed never are, and are cut after `length` Chinese characters.
 */
export const nameTxt = (name = '', length = Infinity) => builtInNames.includes(name) ? translateTxt(name) : textOverflow(name, length)

/** What a text is compared by, letter for letter. */
const comparableLetters = (text: string) => [...text.normalize('NFKC').toLowerCase().replaceAll('-', '')].filter(folded)
/** Whoever types no mark means any. */
const matchesLetter = (typed: string, letter = '') => folded(typed) === folded(letter) && (typed === letter || typed === withoutMarks(typed))

/**
 * Those of some names in which a word begins with what somebody looks for, as they are `shown`: they are stored otherwise. Each Chinese
 * character is a word. Who looks for the customer Hà doesn't mean "Khách lẻ".
 */
export const searchNames = (search: string, names: readonly string[] = builtInNames, shown: (name: string) => string = nameTxt) => {
  const wanted = comparableLetters(search)
  return wanted.length ? names.filter(name => {
    const words = shown(name).split(/[ -]|(?=\p{Script=Han})/u)
    return words.some((_, at) => {
      const text = comparableLetters(words.slice(at).join(''))
      return wanted.every((typed, index) => matchesLetter(typed, text[index]))
    })
  }) : []
}

const unitWords = new Map(Object.entries(defaultUnits))

/** A unit of goods: those that every store has from the start are translated. */
export const unitTxt = (name = '') => {
  const unit = unitWords.get(name)
  return unit ? translateTxt(unit) : name
}

/** A quantity of goods, such as 2瓶 or 2 bottle. */
export const quantityTxt = (count: string | number, unit?: string) => {
  const [figure, own] = [typeof count === 'number' ? formatNumber(count) : count, unitTxt(unit)]
  return own && getLanguage().hasWordSpaces ? isolatedTxt(`${figure} ${own}`) : `${figure}${own}`
}

/** A text with what more there is to say in brackets behind it, such as 货品(3) or Goods (3). */
export const bracketTxt = (text: string, more: string | number) => `${text}${getLanguage().hasWordSpaces ? ' ' : ''}(${isolatedTxt(more)})`

/** Everything from the Chinese characters on is as wide as they are. */
const firstWideCode = 0x2e80

/** A few letters take no more room than the mark of a cut. */
const fitsIntoEllipsis = (rest: string) => rest.length <= 3 && [...rest].every(letter => letter.charCodeAt(0) < firstWideCode)

/**
 * Cuts a long text after so many Chinese characters and marks the cut; letters and digits take half their room. Languages with letters show
 * it as far as there is room.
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
 * How a piece of text runs: what stands apart in it has a direction of its own. On a phone that speaks Uyghur, Chinese names are a part of
 * a Uyghur list too.
 */
export const directionOf = (text: string) => {
  const own = text.replace(/[\u2067\u2068](?:\u2066.*?\u2069|.)*?\u2069/gsu, '')
  return isRightToLeft(own) || getLanguage().rightToLeft && isUyghur(own) ? 'rtl' : 'ltr'
}

const isolateStart = { rtl: '\u2067', ltr: '\u2068' }

/**
 * A name, a figure or another piece in its own direction, wherever it stands: on every phone Uyghur names would take along what stands
 * beside them, and be torn at their figures.
 */
export const isolatedTxt = (piece: string | number = '') => {
  const text = typeof piece === 'number' ? formatNumber(piece) : piece
  const needsIsolation = text !== '' && getLanguage().rightToLeft || isUyghur(text)
  return needsIsolation ? `${isolateStart[directionOf(text)]}${keepSizesLeftToRight(text)}\u2069` : text
}

/** Short facts in one line, each in its own direction; what is missing is left out. */
export const factsTxt = (...facts: (string | undefined)[]) => facts.flatMap(fact => fact ? isolatedTxt(fact) : []).join(' · ')

/** What leads from the left to the right in every language, as its arrow does. */
export const fromToTxt = (from: string, to: string) => isolatedTxt(`${isolatedTxt(from)} → ${isolatedTxt(to)}`)

/** What is said of one name, or of several. */
export const withNamesTxt = (names: readonly string[], text: string) =>
  names.map(isolatedTxt).join(getLanguage().hasWordSpaces ? ', ' : ',') + colonTxt(',') + translateTxt(text)

/** A sentence with names and figures in its places `{}`; each language has them where it wants them. */
export const fillTxt = (text: string, ...values: (string | number)[]) =>
  fillPlaceholders(translateTxt(text), values.map(isolatedTxt)).trim()

/** The texts that the ready-made controls bring along. */
const controlTexts = () => ({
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
  Locale.add({ 'zh-CN': controlTexts() })
}

let pendingChange: Promise<void> = Promise.resolve()

/** Speaks another language at once. Two choices follow each other, so that the last one stays. */
export const setLanguage = (value: string) => {
  pendingChange = pendingChange.catch(() => {}).then(() => applyLanguage(value))
  return pendingChange
}

/** The code of the language that a phone speaks which has never chosen one here. */
const phoneLanguage = () => {
  const [own = ''] = navigator.languages
  const tag = /^zh-(TW|HK|MO|Hant)/i.test(own) ? 'zh-TW' : own.split('-')[0]
  return languageList.find(entry => entry.tag === tag)?.value
}

/** For guests, who only read: nothing is remembered. Resolves to whether the words of their language came. */
export const initGuestLanguage = () => setLanguage(storage.get('Language') ?? phoneLanguage() ?? chinese.value)
  .then(() => true, () => setLanguage(chinese.value).then(() => false))

/**
 * Speaks the language chosen last; the app calls it before it draws its first page. Who was led here by a link, and has chosen none, is
 * spoken to as his phone speaks.
 */
export const initLanguage = async (isFromLink = false) => {
  const chosen = storage.get('Language') || isFromLink && phoneLanguage() || chinese.value
  storage.set('Language', chosen)
  await setLanguage(chosen).catch(() => setLanguage(chinese.value))
}
