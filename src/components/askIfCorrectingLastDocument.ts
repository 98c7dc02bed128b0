import { translateTxt } from '#src/app/language.ts'
import { choose } from '#src/components/choose.ts'

/**
 * The last document got no reply, and the form now has another party or other products. So the user may be correcting that
 * document, or entering the next one. Returns which of the two; nothing if the sheet was closed.
 */
export const askIfCorrectingLastDocument = () => choose<'last' | 'next'>([
  { value: 'last', text: translateTxt('修改上一张') },
  { value: 'next', text: translateTxt('另记一张'), note: translateTxt('上一张可能没有保存，请核对') },
], { title: translateTxt('上一张单据没有收到回应，可能已保存') })
