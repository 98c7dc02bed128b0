import type { LanguageTag } from '#model/language.ts'

let translator = (text: string) => text
let getLanguageTag = (): LanguageTag => 'zh-CN'

/**
 * The language module hands its lookup down, so that the runtime's own texts speak the chosen language too,
 * and the server writes in it.
 */
export const setTranslator = (lookup: typeof translator, spoken = getLanguageTag) => {
  translator = lookup
  getLanguageTag = spoken
}

export const translate = (text: string) => translator(text)

/** The code of the language that the app speaks. */
export const currentLanguageTag = () => getLanguageTag()
