import { clipboard } from '#src/device/clipboard.ts'
import { showModal, showToast } from '#src/runtime/dialogs.ts'
import { urlForOtherPhones } from '#src/runtime/settings.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

interface ShareCard {
  title: string
  /** The page that the card opens, with its query. */
  path: string
  /** A page for people who don't have the app. By default the card opens `path` in the app. */
  url?: string
  /** Notice if the browser can't share, so that the link is copied: it says what was copied, and what to do with it. */
  copied?: string
}

export interface Sharing {
  /** Lets the user send the card with another app. Resolves to whether they did. */
  share(card: ShareCard): Promise<boolean>
}

/**
 * Link to a page of the app that works in every browser. Inside a phone shell, the app's own URL works only on that phone.
 * The link ends with `?` or `&`, because chats add the full stop of a sentence to it: this becomes a query value that no
 * page reads.
 */
export const appLink = (path: string) => urlForOtherPhones(`#/${path.replace(/^\//, '')}${path.includes('?') ? '&' : '?'}`)

const isCancelled = (error: unknown) => error instanceof DOMException && error.name === 'AbortError'

export const sharing: Sharing = {
  async share({ title, path, url = appLink(path), copied = txt('链接已复制，请粘贴发送给对方') }) {
    const copy = async () => {
      if (!await clipboard.copy(`${title} ${url}`.trim())) return undefined
      showToast(translate(copied))
      return true
    }
    /** Resolves to `undefined` if the browser has refused. */
    const shareOrCopy = async () => navigator.share
      ? navigator.share({ title, url }).then(() => true, error => isCancelled(error) ? false : undefined)
      : copy()
    const isShared = await shareOrCopy()
    if (isShared !== undefined) return isShared
    // Browsers allow sharing only shortly after a tap, and the server may have taken longer. So the user has to tap again.
    if (!await showModal({ title: title || undefined, content: url, confirmText: translate(txt('分享')) })) return false
    const isSharedNow = await shareOrCopy() ?? await copy()
    if (isSharedNow === undefined) showToast(translate(txt('分享失败')))
    return isSharedNow ?? false
  },
}
