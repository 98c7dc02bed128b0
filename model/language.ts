/** The app's languages, by their HTML language codes. */
export const languages = ['zh-CN', 'zh-TW', 'en', 'ug', 'vi'] as const

export type LanguageTag = typeof languages[number]
