import type { CartLine } from '#src/app/document/cart.ts'
import { translateTxt } from '#src/app/language.ts'
import { readCode } from '#src/app/readCode.ts'
import { noAnswer } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { showModal, showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { getUnitName } from '#src/utils/names.ts'
import { asWritten, txt } from '#src/utils/written.ts'

/** Says which goods a bill doesn't take, since the store no longer sells them. */
export const tellOffSale = (goods: readonly Pick<CartLine, 'ProductName'>[]) => {
  if (goods.length) showToast(`${goods.map(({ ProductName }) => ProductName).join(',')},${translateTxt('当前货品已禁用')}`)
}

/** Lets the person scan a bar code and answers one of the goods that bear it, if the store sells them. A code that is `missing` is otherwise told in full. */
export const scanProduct = async ({ found = txt<string>('扫描成功'), missing = '' } = {}): Promise<CartLine | undefined> => {
  const code = await readCode()
  if (!code) return undefined
  const { ret, Data } = await whileLoading(translateTxt('加载中'), () => httpProduct.postProductByBarcode(code))
  if (ret === 200 && Data?.Status) {
    showToast(translateTxt(found))
    const { Data: units } = await httpProduct.getUnits()
    return { ...Data, unitName: getUnitName(Data.UnitID, units), count: 1, price: Data.RetailPrice }
  }
  if (ret === 0) showToast(translateTxt(noAnswer))
  else if (ret === 200 && Data) showToast(translateTxt('当前货品已禁用'))
  else if (missing) showToast(translateTxt(missing))
  else void showModal({ content: `${asWritten('商品可能还未入库或者扫描不清晰，去入库或重新扫描吧!---条形码：')}${code}`, cancel: false })
  return undefined
}
