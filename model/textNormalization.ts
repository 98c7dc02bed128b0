/** A text without the marks on its letters: "Đường" gives "Duong". */
export const withoutMarks = (text: string) =>
  text.normalize('NFD').replace(/[\u0300-\u036f]/g, '').normalize('NFC').replaceAll('đ', 'd').replaceAll('Đ', 'D')

/**
 * A text without the signs for its direction, and for or against a line break, that nobody sees: they come along with a name that
 * is copied from a page, a chat or a file. Those that join letters or pictures belong to it; Chinese and Latin letters are never joined.
 */
export const withoutUnseen = (text: string) =>
  text.replace(/[\p{Bidi_Control}\u00ad\u200b\u2060-\u2064\ufeff]|[\u200c\u200d](?!\p{Extended_Pictographic}|[^\P{L}\p{Script=Han}\p{Script=Latin}])/gu, '')

/** Signs that receipt printers lack, as they can be written. */
const printerReplacements: Partial<Record<string, string>> = { '¹': '1', '²': '2', '³': '3', '€': 'EUR', '¥': '￥', '«': '"', '»': '"' }

/** Uyghur letters as Latin ones, and their marks. What isn't written among those is empty. */
const latinByUyghur: Partial<Record<string, string>> = {
  ا: 'a', ە: 'e', ب: 'b', پ: 'p', ت: 't', ج: 'j', چ: 'ch', خ: 'x', د: 'd', ر: 'r',
  ز: 'z', ژ: 'zh', س: 's', ش: 'sh', غ: 'gh', ف: 'f', ق: 'q',
  ك: 'k', ک: 'k', گ: 'g', ڭ: 'ng', ل: 'l', م: 'm', ن: 'n', ھ: 'h', ه: 'h',
  و: 'o', ۇ: 'u', ۆ: 'o', ۈ: 'u', ۋ: 'w', ې: 'e', ى: 'i', ی: 'i', ي: 'y',
  ئ: '', '\u0640': '', '\u060c': ',', '\u061b': ';', '\u061f': '?',
}

/** Some programs copy Uyghur letters as they are joined: these stand for the letters themselves. */
const separateUyghurLetters = (text: string) => text.replace(/[\ufb50-\ufdff\ufe70-\ufefc]/g, joined => joined.normalize('NFKC'))

export const isUyghur = (text: string) => /\p{Script=Arabic}/u.test(text)

/**
 * Whether a text runs from right to left: a Uyghur one, also behind a figure or a Latin brand.
 * Behind Chinese words, Uyghur ones are a part of a Chinese text.
 */
export const isRightToLeft = (text: string) => /^\P{Script=Han}*\p{Script=Arabic}/u.test(text)

/**
 * A figure with the words before it and with the unit and the figures that belong to it, such as iPhone 15, 150×200 cm and 5-10 kg.
 * A phone or card number may have blanks. Otherwise a further figure begins anew after a blank: in "250ml 24", the 24 is a count.
 */
const sizePattern = /(?:\p{L}[\p{L} .&'’-]*)?(?:(?:\+86 )?\d{3,4}(?: \d{4}){2,}\b|[¥￥]?\d(?:(?:[.,:：'’\u00a0]| ?[-–~×*+/&] ?| (?=\D))?[\p{L}\d%°])*)/gu

/**
 * Sets each size between Uyghur words apart, to be read from the left: else 150×200cm reads 200cm×150. The hyphen of 1-دەرىجىلىك
 * keeps its word on the same line, where it can't be taken for a minus. `around` is the whole text if `text` is one line of it.
 */
export const keepSizesLeftToRight = (text: string, around = text) => isUyghur(around)
  ? text
      .replace(/\u2066[^\u2069]*\u2069|[^\p{Script=Arabic}\u2066]+/gu, part => part.startsWith('\u2066') ? part : part.replace(sizePattern, '\u2066$&\u2069'))
      .replaceAll('\u2069-', '\u2069-\u2060')
  : text

/** A text with its Uyghur words in Latin letters, since receipt printers have no others: "نان" gives "nan". */
export const uyghurToLatin = (text: string) => separateUyghurLetters(text.normalize('NFC')).replace(/[\u0600-\u06ff]/g, letter => latinByUyghur[letter] ?? letter)

/**
 * A text as receipt printers write it: they lack most letters with marks, and give the others twice the room.
 * For signs that nobody sees they would print question marks.
 */
export const toPrinterText = (text: string) => uyghurToLatin(text)
  .replace(/\p{Default_Ignorable_Code_Point}/gu, '')
  .replace(/[\u00c0-\u024f\u1e00-\u1eff]/g, withoutMarks)
  .replace(/[¹²³€¥«»]/g, sign => printerReplacements[sign] ?? sign)

/** Plain letters and Chinese characters bear no marks: most texts needn't be taken apart, and a search folds thousands. */
const plainTextPattern = /^[\n -~\u4e00-\u9fff]*$/

/** Uyghur letters that other keyboards write otherwise. The ئ before a vowel is often left out. */
const uyghurVariants: Partial<Record<string, string>> = { ک: 'ك', ی: 'ى', ي: 'ى', ه: 'ە', ھ: 'ە', ئ: '' }

const unifyUyghurLetters = (text: string) => separateUyghurLetters(text).replace(/[کیيهھئ]/g, letter => uyghurVariants[letter] ?? letter)

/**
 * A text as searches compare it: in small letters, without their marks, and without blanks and signs that nobody sees:
 * these come along with what is copied from a page.
 */
export const folded = (text: string) => (plainTextPattern.test(text) ? text : unifyUyghurLetters(withoutMarks(text)))
  .toLowerCase()
  .replace(/[\p{Zs}\p{Default_Ignorable_Code_Point}]/gu, '')
