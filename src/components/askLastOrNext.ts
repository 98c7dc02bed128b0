import { translateTxt } from '#src/app/language.ts'
import { choose } from '#src/components/choose.ts'

/**
 * No answer came to a document, and now it names somebody else, or other goods: it may be corrected, or be the next one already.
 * Answers which of the two is meant; nothing when the person wants neither.
 */
export const askLastOrNext = () => choose<'last' | 'next'>([
  { value: 'last', text: translateTxt('修改上一张') },
  { value: 'next', text: translateTxt('另记一张'), note: translateTxt('上一张可能没有保存，请核对') },
], { title: translateTxt('上一张单据没有收到回应，可能已保存') })
