/** The beginning of a text, up to the end of a word, with at most `most` characters. Each Chinese character is a word of its own. */
export const truncateAtWord = (text: string, most: number) => {
  const letters = [...text]
  const begun = letters.slice(0, most).join('')
  return /[\s\p{Script=Han}]/u.test(letters[most] ?? ' ') ? begun : begun.replace(/(\S)\s+[^\s\p{Script=Han}]*$/u, '$1')
}
