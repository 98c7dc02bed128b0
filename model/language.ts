/** The languages that the app speaks, by their codes in web pages. */
export const languages = ['zh-CN', 'zh-TW', 'en', 'ug', 'vi'] as const

export type LanguageTag = typeof languages[number]
