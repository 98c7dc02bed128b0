/** A text without the marks on its letters: "Đường" gives "Duong". */
export const withoutMarks = (text: string) =>
  text.normalize('NFD').replace(/[\u0300-\u036f]/g, '').normalize('NFC').replaceAll('đ', 'd').replaceAll('Đ', 'D')

/** Signs that receipt printers lack, as they can be written. */
const instead: Partial<Record<string, string>> = { '¹': '1', '²': '2', '³': '3', '€': 'EUR', '¥': '￥' }

/** A text as receipt printers write it: they lack most letters with marks, and give the others twice the room. For signs that nobody sees they would print question marks. */
export const printable = (text: string) => text.normalize('NFC')
  .replace(/\p{Default_Ignorable_Code_Point}/gu, '')
  .replace(/[\u00c0-\u024f\u1e00-\u1eff]/g, withoutMarks)
  .replace(/[¹²³€¥]/g, sign => instead[sign] ?? sign)

/** Plain letters and Chinese characters bear no marks: most texts needn't be taken apart, and a search folds thousands. */
const unmarked = /^[\n -~\u4e00-\u9fff]*$/

/** Uyghur letters that other keyboards write otherwise. The ئ before a vowel is often left out. */
const alike: Partial<Record<string, string>> = { ک: 'ك', ی: 'ى', ي: 'ى', ه: 'ە', ھ: 'ە', ئ: '' }

/** Some programs copy letters as they are joined: these stand for the letters themselves. */
const inOneWriting = (text: string) => text.replace(/[\ufb50-\ufdff\ufe70-\ufefc]/g, joined => joined.normalize('NFKC')).replace(/[کیيهھئ]/g, letter => alike[letter] ?? letter)

/** A text as searches compare it: in small letters, without their marks and without blanks. */
export const folded = (text: string) => (unmarked.test(text) ? text : inOneWriting(withoutMarks(text))).toLowerCase().replace(/\p{Zs}/gu, '')
