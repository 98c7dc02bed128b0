import { speak, translateTxt } from '#src/app/language.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'

/** Speaks another language at once and remembers it. */
export const changeLanguage = async (value: string) => {
  try {
    await speak(value)
  } catch {
    return showToast(translateTxt('修改失败'))
  }
  storage.set('Language', value)
  showToast(translateTxt('修改成功'), { success: true })
}
