import { language, activateLanguage, translateTxt } from '#src/app/language.ts'
import { loadWhenOnline, loadChunk } from '#src/runtime/loadChunk.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'

/** Switches the language, stores the choice and shows whether it worked. */
export const changeLanguage = async (value: string) => {
  const before = storage.get('Language') ?? language.value
  // Store the choice first: `loadChunk` may have to reload the app.
  storage.set('Language', value)
  try {
    await loadChunk(() => activateLanguage(value))
  } catch {
    storage.set('Language', before)
    return showToast(translateTxt('修改失败'))
  }
  showToast(translateTxt('修改成功'), { success: true })
}

/**
 * If the chosen language couldn't be loaded at the start, the app is in Chinese. This loads the language as soon as the
 * network is back.
 */
export const loadMissingLanguage = async () => {
  const chosen = () => storage.get('Language') ?? language.value
  if (chosen() === language.value) return storage.remove('isStartedAnew')
  await loadWhenOnline(() => activateLanguage(chosen()))
}
