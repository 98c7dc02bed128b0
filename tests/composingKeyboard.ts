import type { Page } from 'playwright-core'

/** Types like a phone's keyboard for Chinese or Vietnamese: its events don't name the keys, and letters are composed into words. */
export const createComposingKeyboard = async (page: Page) => {
  const devTools = await page.context().newCDPSession(page)
  const sendKey = (key = 'Unidentified') => devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229, key })
  const sendWord = (text: string) => [sendKey(), devTools.send('Input.insertText', { text })]
  const sendComposition = (text: string) => [...text].flatMap((_, at) => {
    const word = text.slice(0, at + 1)
    return [sendKey(), devTools.send('Input.imeSetComposition', { text: word, selectionStart: word.length, selectionEnd: word.length })]
  })
  const waitForAll = (events: Promise<unknown>[]) => Promise.all(events)
  return {
    /** Types letters without choosing a word for them yet. */
    compose: (text: string) => waitForAll(sendComposition(text)),
    /** Replaces the typed letters by the chosen word. */
    choose: (text: string) => waitForAll(sendWord(text)),
    /**
     * How the code from a hand scanner can arrive through such a keyboard: letter by letter with a line break at the end; as
     * a composed word, followed by Enter; as a composed word that the Enter key only confirms.
     */
    scanMethods: [
      (code: string) => waitForAll([...[...code].flatMap(sendWord), ...sendWord('\n')]),
      (code: string) => waitForAll([...sendComposition(code), page.keyboard.press('Enter')]),
      (code: string) => waitForAll([...sendComposition(code), ...sendWord(code)]),
    ],
  }
}
