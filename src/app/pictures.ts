import { translateTxt } from '#src/app/language.ts'
import { showView } from '#src/app/permissions.ts'
import { device } from '#src/device/device.ts'
import { showToast } from '#src/runtime/dialogs.ts'

const largest = 1_048_576

/**
 * Lets the person choose up to `count` pictures, once the phone allows it, and answers their paths. The phone makes
 * pictures smaller; a first one that stays too large is refused with all others.
 */
export const choosePictures = async (count = 1) => {
  const chosen = await showView('CAMERA_STORAGE', () => device.pictures.choose(count)) ?? []
  if (!chosen[0] || chosen[0].size <= largest) return chosen.map(({ path }) => path)
  showToast(translateTxt('上传的附件不能超过1M'), { mask: true })
  return []
}
