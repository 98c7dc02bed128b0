import { language, setLanguage, translateTxt } from '#src/app/language.ts'
import { loadWhenOnline, loadChunk } from '#src/runtime/loadChunk.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'

/** Speaks another language at once and remembers it. */
export const changeLanguage = async (value: string) => {
  const before = storage.get('Language') ?? language.value
  // First: the app may have to start anew for it.
  storage.set('Language', value)
  try {
    await loadChunk(() => setLanguage(value))
  } catch {
    storage.set('Language', before)
    return showToast(translateTxt('修改失败'))
  }
  showToast(translateTxt('修改成功'), { success: true })
}

/**
 * Where the words of the chosen language didn't come at the start, they come as soon as the network is back: not everybody reads Chinese.
 */
export const loadMissingLanguage = async () => {
  const chosen = () => storage.get('Language') ?? language.value
  if (chosen() === language.value) return storage.remove('isStartedAnew')
  await loadWhenOnline(() => setLanguage(chosen()))
}
