let translate = (text: string) => text

/** The language module hands its lookup down, so that the runtime's own texts speak the chosen language too. */
export const setTranslator = (lookup: (text: string) => string) => { translate = lookup }

export const say = (text: string) => translate(text)
