import type { LanguageTag } from '#model/language.ts'

let translate = (text: string) => text
let tag = (): LanguageTag => 'zh-CN'

/**
 * The language module hands its lookup down, so that the runtime's own texts speak the chosen language too,
 * and the server writes in it.
 */
export const setTranslator = (lookup: typeof translate, spoken = tag) => {
  translate = lookup
  tag = spoken
}

export const say = (text: string) => translate(text)

/** The code of the language that the app speaks. */
export const spokenTag = () => tag()
