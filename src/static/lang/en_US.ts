export const languageMap = {}
