import { changeLanguage } from '#src/app/changeLanguage.ts'
import { getLanguage, languageList, translateTxt } from '#src/app/language.ts'
import { choose } from '#src/components/choose.ts'

/** For users who aren't signed in yet, and so have no settings page. */
export const chooseLanguage = async () => {
  const choices = languageList.map(({ name, value }) => ({ text: name, value }))
  const chosen = await choose(choices, { title: translateTxt('语言切换'), value: getLanguage().value })
  if (chosen) await changeLanguage(chosen)
}
