import { decode } from '#src/runtime/address.ts'
import { publicUrl } from '#src/runtime/settings.ts'

const address = 'referrer/sales/generalize/?params='

/**
 * What the code on a poster says: an address, so that a phone without the app opens the promotion too. Only signs that would end the name
 * are escaped, which keeps the code small.
 */
export const promotionCode = (ID: number | string, ShopName: string) =>
  publicUrl(address) + ID + '_' + ShopName.replace(/[%&=#+?\s]/g, encodeURIComponent)

/** Reads the promotion and its sender's name out of such a text; nothing when it says neither. Chats hang more values on to an address. */
export const readPromotionCode = (code: string) => {
  const [, ID, name] = /^.*?(?:params=|=(?=[^=]*$))(\d+)_([^&]*)/s.exec(code) ?? []
  return ID === undefined || name === undefined ? undefined : { ID, ShopName: decode(name) }
}
