import { Right } from '#model/rights.ts'
import { noLongerSoldText } from '#src/app/document/scanning.ts'
import { translateTxt } from '#src/app/language.ts'
import { lookupFailedText } from '#src/app/scanWithCamera.ts'
import { may } from '#src/app/rights.ts'
import { httpProduct } from '#src/datas/product.ts'
import { openPageAndMoveCodes, type CodeHandler } from '#src/device/scannedCodes.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { whileLoading } from '#src/runtime/dialogs.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { getUnitName } from '#src/utils/names.ts'

/**
 * Begins a document with the scanned product. Users who may neither sell nor buy see the product's page instead. If no
 * product has this bar code, the page for new products opens, for those who may add one.
 */
export const openScannedGoods: CodeHandler = async code => {
  const [{ ret, Data }, units] = await whileLoading(translateTxt('加载中'), () => Promise.all([
    httpProduct.postProductByBarcode(code),
    httpProduct.getUnits(),
  ]))
  if ([ret, units.ret].includes(0)) return lookupFailedText(Data?.ProductName ?? code)
  if (ret !== 200 || !Data) {
    return may(Right.editGoods)
      ? navigateTo(pageUrl('/pages/goods/crud/add', { txt: code }))
      : `${translateTxt('暂无此货品')}\n${code}`
  }
  if (!may(Right.sell) && !may(Right.purchase)) return navigateTo(pageUrl('/pages/goods/crud/detail', { id: Data.ProductID }))
  if (!Data.Status) return noLongerSoldText([Data])
  storage.set('barCodeProduct', { ...Data, unitName: getUnitName(Data.UnitID, units.Data) })
  openPageAndMoveCodes(pageUrl('/pages/index/billing/billing', { txt: code }))
}
