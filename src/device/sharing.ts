import { clipboard } from '#src/device/clipboard.ts'
import { showModal, showToast } from '#src/runtime/dialogs.ts'
import { publicUrl } from '#src/runtime/settings.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

interface ShareCard {
  title: string
  /** The page that the card opens, with its query. */
  path: string
  /** Where people read it who don't have the app; else the page opens in the app. */
  url?: string
  /** Said where the browser can't hand on anything and the card is copied: what was, and what to do with it. */
  copied?: string
}

export interface Sharing {
  /** Offers the card to the person's other apps; resolves to whether it was handed on. */
  share(card: ShareCard): Promise<boolean>
}

/**
 * Opens a page of the app in anybody's browser: inside a phone shell the app's own address means nothing to others. Chats take a full
 * stop behind a link for its end: that becomes a value of its own.
 */
export const appLink = (path: string) => publicUrl(`#/${path.replace(/^\//, '')}${path.includes('?') ? '&' : '?'}`)

const isCancelled = (error: unknown) => error instanceof DOMException && error.name === 'AbortError'

export const sharing: Sharing = {
  async share({ title, path, url = appLink(path), copied = txt('链接已复制，请粘贴发送给对方') }) {
    const copy = async () => {
      if (!await clipboard.copy(`${title} ${url}`.trim())) return undefined
      showToast(translate(copied))
      return true
    }
    /** Nothing when the browser refused. */
    const handOn = async () => navigator.share
      ? navigator.share({ title, url }).then(() => true, error => isCancelled(error) ? false : undefined)
      : copy()
    const isShared = await handOn()
    if (isShared !== undefined) return isShared
    // Browsers allow it only soon after a tap, and the server may have taken longer.
    if (!await showModal({ title: title || undefined, content: url, confirmText: translate(txt('分享')) })) return false
    const isSharedNow = await handOn() ?? await copy()
    if (isSharedNow === undefined) showToast(translate(txt('分享失败')))
    return isSharedNow ?? false
  },
}
