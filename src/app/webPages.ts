import { translateTxt } from '#src/app/language.ts'
import { device } from '#src/device/device.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { settings } from '#src/runtime/settings.ts'
import { txt } from '#src/utils/txt.ts'

const openedUrls = new Set<string>()

/** Opens a web address inside the app. */
export const goWebPage = (url: string) => {
  openedUrls.add(url)
  navigateTo(pageUrl('/pages/index/webpage', { url }))
}

/**
 * Whether the app itself opened the address. Pages from other links aren't shown inside the app, where users would take them
 * for its own.
 */
export const isOpenedByApp = (url: string) => /^https?:\/\//i.test(url) && openedUrls.has(url)

/** Copies the address of the version for desktop computers, if there is one. */
export const copyDesktopUrl = async () => {
  if (!settings.DesktopUrl) return
  showToast(translateTxt(await device.clipboard.copy(settings.DesktopUrl) ? txt('电脑版网址复制成功') : txt('复制失败')), { duration: 2000 })
}
