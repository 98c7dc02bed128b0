import { pinyin } from 'pinyin-pro'

/** The pinyin initials by which lists find a name: "重庆火锅" gives "CQHG"; other characters stay. */
export const initials = (name: string, kind: 'thing' | 'party' = 'thing') =>
  pinyin(name, { pattern: 'first', toneType: 'none', type: 'array', surname: kind === 'party' ? 'head' : 'off' }).join('').toUpperCase()
