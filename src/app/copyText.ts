import { translateTxt } from '#src/app/language.ts'
import { device } from '#src/device/device.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { txt } from '#src/utils/txt.ts'

/** Copies a text to the clipboard, and shows whether it worked. */
export const copyText = async (text: string) =>
  showToast(translateTxt(await device.clipboard.copy(text) ? txt('复制成功') : txt('复制失败')), { duration: 800 })
