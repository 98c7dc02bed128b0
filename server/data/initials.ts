import { pinyin } from 'pinyin-pro'
import { removeAccents } from '#model/textNormalization.ts'

/**
 * The letters by which lists find a name: "重庆火锅" gives "CQHG". Latin letters lose their accents. The first character of a
 * `party` is read as a surname. Capitals may be longer, as SS for ß, so they are cut to the longest text that a form can send back.
 */
export const initials = (name: string, kind: 'thing' | 'party' = 'thing') =>
  pinyin(removeAccents(name), {
    pattern: 'first', toneType: 'none', type: 'array', surname: kind === 'party' ? 'head' : 'off',
  }).join('').toUpperCase().slice(0, 500)
