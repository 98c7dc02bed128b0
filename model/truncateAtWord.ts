/** The beginning of a text, up to the end of a word, with at most `maxCount` characters. Each Chinese character is a word of its own. */
export const truncateAtWord = (text: string, maxCount: number) => {
  const letters = [...text]
  const start = letters.slice(0, maxCount).join('')
  return /[\s\p{Script=Han}]/u.test(letters[maxCount] ?? ' ') ? start : start.replace(/(\S)\s+[^\s\p{Script=Han}]*$/u, '$1')
}
