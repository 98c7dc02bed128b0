import { pinyin } from 'pinyin-pro'
import { withoutMarks } from '#model/textNormalization.ts'

/** The pinyin initials by which lists find a name: "重庆火锅" gives "CQHG"; other letters lose their marks. */
export const initials = (name: string, kind: 'thing' | 'party' = 'thing') =>
  pinyin(withoutMarks(name), {
    pattern: 'first', toneType: 'none', type: 'array', surname: kind === 'party' ? 'head' : 'off',
  }).join('').toUpperCase()
