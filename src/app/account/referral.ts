import { device } from '#src/device/device.ts'
import { pageUrl } from '#src/runtime/address.ts'
import type { Path } from '#src/runtime/routes.ts'
import { ForwardTitle } from '#src/runtime/settings.ts'
import { storage } from '#src/runtime/storage.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Position in the registration's list of sources. */
    source: string
    referrerId: number | string
    referrerStoreId: number | string
    /** The code of the advertisement or shop sign that was scanned. */
    platform: string
  }
}

type Options = Readonly<Partial<Record<string, string>>>

/** Keeps who sent a newcomer and through which channel, until the account and its first store are made. */
export const keepReferral = ({ q, platform, source, referrerId, referrerStoreId = '' }: Options) => {
  // A scanned code holds an address; its last value names the channel.
  const channel = q ? q.slice(q.lastIndexOf('=') + 1) : platform
  if (channel) storage.set('platform', channel)
  if (source) storage.set('source', source)
  if (!referrerId) return
  storage.set('referrerId', referrerId)
  storage.set('referrerStoreId', referrerStoreId)
}

/** Offers a link to the app that tells who invited; most pages lead to the sign-in. */
export const shareApp = (path: Path = '/pages/login/login') => {
  const user = storage.get('loginInfo')
  const referral = user && { referrerId: user.UserID, referrerStoreId: user.StoreID }
  return device.sharing.share({ title: ForwardTitle, path: pageUrl(path, referral) })
}
