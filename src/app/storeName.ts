import { lengthRefusal } from '#src/app/textLimits.ts'
import { isEmojiCharacter } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

const forbiddenCharacters = /[~!@$^*=|{}':;,\\/?！…—‘；：”“。，、？]/

const newStoreTexts = txt({ empty: '请输入店铺名称', long: '店铺名称不能超过{}个字符' })

/** Why a store can't have this name; undefined if it can. Spaces around the name are ignored. */
export const storeNameError = (name: string, { empty, long } = newStoreTexts, stored?: string) => {
  if (forbiddenCharacters.test(name)) return txt('不能输入特殊字符')
  if (isEmojiCharacter(name)) return txt('无法识别特殊字符')
  if (!name.trim()) return empty
  return lengthRefusal(name, 'shopName', { stored, words: long })
}
