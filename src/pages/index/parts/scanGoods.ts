import { Right } from '#model/rights.ts'
import { translateTxt } from '#src/app/language.ts'
import { readCode } from '#src/app/readCode.ts'
import { may } from '#src/app/rights.ts'
import { noAnswer } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { getUnitName } from '#src/utils/names.ts'

/** Scans a bar code and bills the goods that bear it; who neither sells nor buys looks at them. Goods that the store doesn't know yet are entered by those who may. */
export const scanGoods = async () => {
  const code = await readCode()
  if (!code) return
  const [{ ret, Data }, units] = await whileLoading(translateTxt('加载中'), () => Promise.all([httpProduct.postProductByBarcode(code), httpProduct.getUnits()]))
  if (ret === 0) return showToast(translateTxt(noAnswer))
  if (ret !== 200 || !Data) return may(Right.editGoods) ? navigateTo(pageUrl('/pages/goods/crud/add', { txt: code })) : showToast(translateTxt('暂无此货品'))
  if (!may(Right.sell) && !may(Right.purchase)) return navigateTo(pageUrl('/pages/goods/crud/detail', { id: Data.ProductID }))
  if (!Data.Status) return showToast(translateTxt('当前货品已禁用'))
  storage.set('barCodeProduct', { ...Data, unitName: getUnitName(Data.UnitID, units.Data) })
  navigateTo(pageUrl('/pages/index/billing/billing', { txt: code }))
}
