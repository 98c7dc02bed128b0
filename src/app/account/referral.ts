import { device } from '#src/device/device.ts'
import { pageUrl } from '#src/runtime/address.ts'
import type { Path } from '#src/runtime/routes.ts'
import { ForwardTitle } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** How the user heard of the app: an index into the list in the registration form. */
    source: string
    referrerId: number | string
    referrerStoreId: number | string
    /** The advertising channel: the code of the advertisement or shop sign that was scanned. */
    platform: string
  }
}

type Options = Readonly<Partial<Record<string, string>>>

/** Stores who recommended the app, and through which channel, until the new user has an account and a first store. */
export const keepReferral = ({ q, platform, source, referrerId, referrerStoreId = '' }: Options) => {
  // `q` is the URL in a scanned QR code. Its last value is the channel.
  const channel = q ? q.slice(q.lastIndexOf('=') + 1) : platform
  if (channel) storage.set('platform', channel)
  if (source) storage.set('source', source)
  if (!referrerId) return
  storage.set('referrerId', referrerId)
  storage.set('referrerStoreId', referrerStoreId)
}

/** Shares a link to the app that names the signed-in user as the one who recommends it. */
export const shareApp = (path: Path = '/pages/login/login') => {
  const user = storage.get('loginInfo')
  const referral = user && { referrerId: user.UserID, referrerStoreId: user.StoreID }
  return device.sharing.share({ title: ForwardTitle, path: pageUrl(path, referral) })
}
