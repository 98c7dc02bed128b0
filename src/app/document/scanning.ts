import type { CustomerOffer } from '#model/customer.ts'
import { fetchCustomerQuotes } from '#src/app/document/sale/customerQuotes.ts'
import { fillTxt, prefixNamesTxt, translateTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { lookupFailedText } from '#src/app/scanWithCamera.ts'
import { httpProduct } from '#src/datas/product.ts'
import type { CodeHandler } from '#src/device/scannedCodes.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { getUnitName } from '#src/utils/names.ts'
import { txt } from '#src/utils/txt.ts'
import type { CartLine } from './cart.ts'

export const noLongerSoldText = (goods: readonly Pick<CartLine, 'ProductName'>[]) =>
  prefixNamesTxt(goods.map(({ ProductName }) => ProductName), txt('当前货品已禁用'))

/** Names products that can't be added, since the store no longer sells them. */
export const showNoLongerSoldNotice = (goods: readonly Pick<CartLine, 'ProductName'>[]) => {
  if (goods.length) showToast(noLongerSoldText(goods))
}

interface ScanOptions {
  /** The customer whose quotes are needed for the price. */
  customer?: ChosenCustomer
  /** The notice after a successful scan; '' = none. */
  foundText?: string
  /** The message for an unknown bar code, in place of the usual long one. */
  notFoundText?: string
  /** Returns also accept products that the store no longer sells. */
  isReturn?: boolean
}

/**
 * Finds the product with this bar code, and passes it to `take` together with the customer's quotes. Resolves to the reason
 * if the product isn't taken.
 */
export const handleScannedCode = async (
  code: string,
  take: (goods: CartLine, offers: CustomerOffer[]) => string | void | ReturnType<CodeHandler>,
  { customer, foundText = txt('扫描成功'), notFoundText, isReturn }: ScanOptions = {},
) => {
  const refusal = await whileLoading(translateTxt('加载中'), async () => {
    const [{ ret, Data }, units, offers] = await Promise.all([
      httpProduct.postProductByBarcode(code),
      httpProduct.getUnits(),
      fetchCustomerQuotes(customer),
    ])
    if ([ret, units.ret, offers.ret].includes(0)) return lookupFailedText(Data?.ProductName ?? code)
    if (ret !== 200 || !Data) return notFoundText ? `${translateTxt(notFoundText)}\n${code}` : fillTxt('商品可能还未入库或者扫描不清晰，去入库或重新扫描吧!---条形码：{}', code)
    if (!Data.Status && !isReturn) return noLongerSoldText([Data])
    return take({ ...Data, unitName: getUnitName(Data.UnitID, units.Data), count: 1, price: Data.RetailPrice }, offers.Data ?? [])
  })
  if (!refusal && foundText) showToast(translateTxt(foundText))
  return refusal
}
