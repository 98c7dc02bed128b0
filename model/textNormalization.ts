/** Removes accents: "Đường" becomes "Duong". */
export const removeAccents = (text: string) =>
  text.normalize('NFD').replace(/[\u0300-\u036f]/g, '').normalize('NFC').replaceAll('đ', 'd').replaceAll('Đ', 'D')

/**
 * Removes invisible characters for text direction and line breaks: they are copied along with names from web pages, chats or
 * files. Joiners stay if they join emoji or letters; Chinese and Latin letters are never joined.
 */
export const removeInvisibleCharacters = (text: string) =>
  text.replace(/[\p{Bidi_Control}\u00ad\u200b\u2060-\u2064\ufeff]|[\u200c\u200d](?!\p{Extended_Pictographic}|[^\P{L}\p{Script=Han}\p{Script=Latin}])/gu, '')

/** Replacements for characters that receipt printers lack. */
const printerReplacements: Partial<Record<string, string>> = { '¹': '1', '²': '2', '³': '3', '€': 'EUR', '¥': '￥', '«': '"', '»': '"' }

/** Uyghur letters and punctuation in Latin script; empty = not written there. */
const latinByUyghur: Partial<Record<string, string>> = {
  ا: 'a', ە: 'e', ب: 'b', پ: 'p', ت: 't', ج: 'j', چ: 'ch', خ: 'x', د: 'd', ر: 'r',
  ز: 'z', ژ: 'zh', س: 's', ش: 'sh', غ: 'gh', ف: 'f', ق: 'q',
  ك: 'k', ک: 'k', گ: 'g', ڭ: 'ng', ل: 'l', م: 'm', ن: 'n', ھ: 'h', ه: 'h',
  و: 'o', ۇ: 'u', ۆ: 'o', ۈ: 'u', ۋ: 'w', ې: 'e', ى: 'i', ی: 'i', ي: 'y',
  ئ: '', '\u0640': '', '\u060c': ',', '\u061b': ';', '\u061f': '?',
}

/** Some programs copy Uyghur letters as special characters for their joined forms. Replaces these by the normal letters. */
const separateUyghurLetters = (text: string) => text.replace(/[\ufb50-\ufdff\ufe70-\ufefc]/g, joined => joined.normalize('NFKC'))

export const isUyghur = (text: string) => /\p{Script=Arabic}/u.test(text)

/**
 * Whether a text runs from right to left: it has Uyghur letters, perhaps after a number or a Latin brand. Uyghur words after
 * Chinese ones belong to a Chinese text.
 */
export const isRightToLeft = (text: string) => /^\P{Script=Han}*\p{Script=Arabic}/u.test(text)

/**
 * Finds where Uyghur text needs a left-to-right mark: before a size such as 5 kg, 100% or 150×200cm, a phone number, a card
 * number or an e-mail address. A match may end before they do, since the mark has an effect up to the next Uyghur word.
 * Other numbers get no mark: "2 500" are two numbers, and the second one is shown to the left of the first.
 */
const sizePattern = /(?:\+86\s)?\b\d{3,4}(?:\s\d{4}){2,}\b|[¥￥]?\d[\d.,:：]*(?:[%°]|\s?[-–~×*+/@]\s?(?=\d)|[-–~×*+/@]?(?=[\p{Script=Latin}\p{Script=Han}])|\s(?=[a-z]{1,2}\b))/giu

/**
 * Finds the blank between a size and a quantity that belongs to the Uyghur word after it: "250ml 24 قۇتا". Words that end
 * in Chinese don't count as sizes: "2单元 301" is part of an address.
 */
const quantityPattern = /(\d(?:[^\s\d\p{Script=Han}]+\d*| [kcm]?[glm])) (?=\d{1,3}[ -]?\p{Script=Arabic})/giu

/**
 * Keeps sizes in Uyghur text in their order: without that, 150×200cm is shown as 200cm×150. Also keeps the hyphen of
 * 1-دەرىجىلىك on the line of its word, so that it doesn't look like a minus. `text` may be one line
 * of `wholeText`.
 */
export const addDirectionMarks = (text: string, wholeText = text) => isUyghur(wholeText)
  ? text
      // Keeps a size apart from the quantity after it. But in a Chinese text such as "人民路18-2 301 ئابلىز", the number belongs
      // to the words before it.
      .replace(quantityPattern, isRightToLeft(wholeText) ? '$1 \u200f' : '$&')
      .replace(/\d-(?=\p{Script=Arabic})/gu, '$&\u2060')
      .replace(sizePattern, '\u200e$&')
  : text

/** Drops all but nine accents on one letter. No language has more, and `normalize` would need minutes for thousands. */
const limitAccents = (text: string) => text.replace(/(\p{M}{9})\p{M}+/gu, '$1')

/** Receipt printers have no Uyghur letters: "نان" becomes "nan". */
export const uyghurToLatin = (text: string) =>
  separateUyghurLetters(limitAccents(text).normalize('NFC')).replace(/[\u0600-\u06ff]/g, letter => latinByUyghur[letter] ?? letter)

/**
 * Replaces what receipt printers can't print well: they lack most letters with accents, print the others in double width,
 * and print question marks for invisible characters.
 */
export const toPrinterText = (text: string) => uyghurToLatin(text)
  .replace(/\p{Default_Ignorable_Code_Point}/gu, '')
  .replace(/[\u00c0-\u024f\u1e00-\u1eff]/g, removeAccents)
  .replace(/[¹²³€¥«»]/g, sign => printerReplacements[sign] ?? sign)

/** Texts of these characters have no accents to remove. Most texts match, which saves time in a search through thousands. */
const plainTextPattern = /^[\n -~\u4e00-\u9fff]*$/

/** Uyghur letters that other keyboards write differently. Many people leave out the ئ before a vowel, so searches ignore it. */
const uyghurVariants: Partial<Record<string, string>> = { ک: 'ك', ی: 'ى', ي: 'ى', ه: 'ە', ھ: 'ە', ئ: '' }

const unifyUyghurLetters = (text: string) => separateUyghurLetters(text).replace(/[کیيهھئ]/g, letter => uyghurVariants[letter] ?? letter)

/**
 * The form in which searches compare texts: lower case, without accents, blanks and invisible characters. Copied texts often
 * contain the latter two.
 */
export const foldForSearch = (text: string) => (plainTextPattern.test(text) ? text : unifyUyghurLetters(removeAccents(text)))
  .toLowerCase()
  .replace(/[\p{Zs}\p{Default_Ignorable_Code_Point}]/gu, '')
