import type { Reply } from '#model/reply.ts'
import type { ReserveOrderInfo, ReserveOrderProduct } from '#model/reserve.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { purchaseFees, fetchFreight } from '#src/app/document/purchase/purchaseView.ts'
import { formFromStored, lineFromStored } from '#src/app/document/savedForm.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { detailTxt, factsTxt, translateTxt, unitTxt } from '#src/app/language.ts'
import { refusalReason, toRefusal } from '#src/datas/http.ts'
import { httpReserveOrder } from '#src/datas/reserve.ts'
import { storage } from '#src/runtime/storage.ts'
import { asWritten } from '#src/utils/txt.ts'

/** A reservation that a supplier's store has made with this store as the customer. */
export interface SupplierReservationView {
  stored: ReserveOrderInfo
  /** The form of the purchase that the reservation becomes. */
  saleShipment: GoodsForm
}

/**
 * How the server refuses to turn a reservation into a purchase: this store lacks the product, or has one of that name with
 * another size or unit.
 */
const missingGoodsTexts = asWritten([
  '本店还没有货品“{}”（规格：{}，单位：{}），请先新建',
  '本店同名货品与“{}”（规格：{}，单位：{}）的规格或单位不同，不是同一种货品请新增，是同一种请先修改本店货品',
])

/** The line of the reservation whose product the server didn't find in this store. */
export const findMissingGoodsLine = ({ Text = '', Values }: Reply, lines: readonly ReserveOrderProduct[]) => missingGoodsTexts.includes(Text)
  ? lines.find(({ ProductName, Spec, UnitName }) => [ProductName, Spec || '-', UnitName || '-'].join() === Values?.join())
  : undefined

/** Why the server refused the purchase, with the names of units in the app's language. */
export const refusalTxt = (reply: Reply, lines: readonly ReserveOrderProduct[]) => {
  const Values = reply.Values?.map(value => lines.some(({ UnitName }) => UnitName === value) ? unitTxt(String(value)) : value)
  return refusalReason({ ...reply, Values }) || translateTxt('保存失败')
}

/** Products of this store that conflict with the supplier's, one per line. */
export const conflictingGoodsTxt = ({ Goods }: Reply) => {
  const own = Goods?.map(({ UnitName, ...goods }) => factsTxt(goodsName(goods), detailTxt('单位', unitTxt(UnitName) || '-')))
  return own && detailTxt('本店货品', own.join('\n'))
}

export const fetchReservationFromSupplier = async (orderID: number, storeID: number): Promise<Reply<SupplierReservationView>> => {
  const reply = await httpReserveOrder.getPurchaseReserveOrderInfo(orderID, storeID)
  const { Data: stored } = reply
  if (reply.ret !== 200 || !stored) return toRefusal(reply)
  const { ReserveOrder: order, ReserveOrderProducts } = stored
  const freight = await fetchFreight(order)
  if (!freight) return { ret: 0 }
  const items = ReserveOrderProducts.map(line => lineFromStored({ ...line, BarCode: '', UnitID: 0, Spec: line.Spec ?? '' }, undefined, []))
  // The purchase belongs to the user who receives the products.
  const OperatorID = storage.get('loginInfo')?.UserID ?? 0
  const form = formFromStored({ ...order, OperatorID, WarehouseID: 0, Pay: order.EarnestMoney }, items)
  return { ret: 200, Data: { stored, saleShipment: { ...form, otherIncome: purchaseFees(order), PurchaseExpressFeePrice: freight.Pay } } }
}
