/** The first letters of a text, so many at most, up to the end of a word. Chinese characters are words of their own. */
export const truncateAtWord = (text: string, most: number) => {
  const letters = [...text]
  const begun = letters.slice(0, most).join('')
  return /[\s\p{Script=Han}]/u.test(letters[most] ?? ' ') ? begun : begun.replace(/(\S)\s+[^\s\p{Script=Han}]*$/u, '$1')
}
