import { decodeIfPossible } from '#src/runtime/address.ts'
import { urlForOtherPhones } from '#src/runtime/settings.ts'

const address = 'referrer/sales/generalize/?params='

/**
 * The text of the QR code on a poster. It is a URL, so that phones without the app can open the promotion too. Only
 * characters that would end the name are escaped, to keep the QR code small.
 */
export const promotionCode = (ID: number | string, ShopName: string) =>
  urlForOtherPhones(address) + ID + '_' + ShopName.replace(/[%&=#+?\s]/g, encodeURIComponent)

/**
 * Reads the promotion's id and the shop's name from a QR code; undefined if it has none. Chat apps may have added other
 * parameters to the URL.
 */
export const readPromotionCode = (code: string) => {
  const [, ID, name] = /^.*?(?:params=|=(?=[^=]*$))(\d+)_([^&]*)/s.exec(code) ?? []
  return ID === undefined || name === undefined ? undefined : { ID, ShopName: decodeIfPossible(name) }
}
