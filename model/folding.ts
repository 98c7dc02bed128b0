/** A text without the marks on its letters: "Đường" gives "Duong". */
export const withoutMarks = (text: string) =>
  text.normalize('NFD').replace(/[\u0300-\u036f]/g, '').normalize('NFC').replaceAll('đ', 'd').replaceAll('Đ', 'D')

/** A text as searches compare it: in small letters, without their marks and without blanks. */
export const folded = (text: string) => withoutMarks(text).toLowerCase().replace(/\p{Zs}/gu, '')
