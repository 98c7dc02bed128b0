import type { Page } from 'playwright-core'

/** A phone's keyboard for Chinese or Vietnamese: it names none of its keys, and composes words from them. */
export const createComposingKeyboard = async (page: Page) => {
  const devTools = await page.context().newCDPSession(page)
  const press = (key = 'Unidentified') => devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229, key })
  const insert = (text: string) => [press(), devTools.send('Input.insertText', { text })]
  const compose = (text: string) => [...text].flatMap((_, at) => {
    const word = text.slice(0, at + 1)
    return [press(), devTools.send('Input.imeSetComposition', { text: word, selectionStart: word.length, selectionEnd: word.length })]
  })
  const all = (done: Promise<unknown>[]) => Promise.all(done)
  return {
    /** Letters that aren't a word yet. */
    compose: (text: string) => all(compose(text)),
    /** The word that was chosen for them. */
    choose: (text: string) => all(insert(text)),
    /** What a scanner types, all at once: letter by letter, as a word that Enter follows, or one that Enter only ends. */
    scanMethods: [
      (code: string) => all([...[...code].flatMap(insert), ...insert('\n')]),
      (code: string) => all([...compose(code), page.keyboard.press('Enter')]),
      (code: string) => all([...compose(code), ...insert(code)]),
    ],
  }
}
