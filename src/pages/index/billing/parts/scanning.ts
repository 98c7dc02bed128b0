import { withItems } from '#src/app/document/amounts.ts'
import { scanned } from '#src/app/document/lines.ts'
import { translateTxt } from '#src/app/language.ts'
import { showView } from '#src/app/permissions.ts'
import { httpProduct } from '#src/datas/product.ts'
import { device } from '#src/device/device.ts'
import { showModal, showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { asWritten } from '#src/utils/written.ts'
import { termsOf, type Billing } from './billing.ts'
import type { GoodsKind } from './kinds.ts'
import { priceForCustomer } from './pricing.ts'

/** Puts the goods that bear a scanned bar code on the bill, or one more of them. */
export const scanCode = async (bill: Billing, { form, isReturn }: GoodsKind) => {
  const code = await showView('CAMERA_STORAGE', () => device.scanner.scan())
  if (!code?.scanType) return
  const { ret, Data } = await whileLoading(translateTxt('加载中'), () => httpProduct.postProductByBarcode(code.result))
  if (ret === 0) return showToast(translateTxt('网络异常，请稍后再试'))
  if (ret !== 200 || !Data) {
    const content = `${asWritten('商品可能还未入库或者扫描不清晰，去入库或重新扫描吧!---条形码：')}${code.result}`
    return void showModal({ content, cancel: false })
  }
  if (!Data.Status) return showToast(translateTxt('当前货品已禁用'))
  const items = scanned(bill[form].items, { ...Data, count: 1, price: Data.RetailPrice })
  bill[form] = withItems(bill[form], items, termsOf(bill, isReturn))
  showToast(translateTxt('扫描成功'))
  void priceForCustomer(bill, form)
}
