import type { LanguageTag } from '#model/language.ts'

let translator = (text: string) => text
let getLanguageTag = (): LanguageTag => 'zh-CN'

/**
 * The language module passes its functions down, since this folder can't import it. So texts of this folder and of the
 * server appear in the chosen language too.
 */
export const setTranslator = (lookup: typeof translator, spoken = getLanguageTag) => {
  translator = lookup
  getLanguageTag = spoken
}

export const translate = (text: string) => translator(text)

export const currentLanguageTag = () => getLanguageTag()
