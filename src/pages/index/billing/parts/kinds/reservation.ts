/*
 * Describes how a customer's reservation is entered, checked, sent and printed, using the pageItem
 * form. `prepare` builds the order info once: sending posts it whole, while printing takes the
 * order and its products out of it separately.
 */
import { reservationRefusal } from '#src/app/document/refusals.ts'
import { printedLines } from '#src/app/document/records.ts'
import { fetchNamesOfGoodsBelowCost } from '#src/app/document/reserve/belowCost.ts'
import { printedReservation, reserveOrderInfo } from '#src/app/document/reserve/reserveRecords.ts'
import { fillTxt, prefixNamesTxt, translateTxt } from '#src/app/language.ts'
import { errorText } from '#src/datas/http.ts'
import { httpReserveOrder } from '#src/datas/reserve.ts'
import { txt } from '#src/utils/txt.ts'
import type { GoodsKind } from './kind.ts'
import ReservationBill from './ReservationBill.vue'

export const reservation: GoodsKind = {
  hover: 4, title: txt('预订单'), code: 'XSDD', readNumber: httpReserveOrder.getReserveOrderId,
  form: 'pageItem',
  party: 'customer',
  from: 'orderItem',
  screen: ReservationBill,
  due: txt('总计金额'),
  refusal: ({ forms: { pageItem } }) => reservationRefusal(pageItem, pageItem.party),
  // With no goods below cost the result is undefined, which leaves nothing to ask. Otherwise the
  // names found are put before the warning.
  question: async ({ forms }) => {
    const names = await fetchNamesOfGoodsBelowCost(forms.pageItem)
    return names.length ? prefixNamesTxt(names, txt('单价小于成本提示')) : undefined
  },
  prepare: ({ forms: { pageItem } }, choices) => {
    const customer = pageItem.party
    const info = reserveOrderInfo(pageItem, customer, choices)
    return {
      send: () => httpReserveOrder.postReserveOrder(info),
      // OrderID comes after the spread, so it wins over one already in ReserveOrder, and the
      // posted object itself stays unchanged.
      toPrintInfo: OrderID => printedReservation(
        { ...info.ReserveOrder, OrderID },
        printedLines(info.ReserveOrderProducts, pageItem),
        [],
        customer,
      ),
    }
  },
  savedText: txt('保存成功'),
  failureText: reply => fillTxt('操作失败，原因：{}', translateTxt(errorText(reply))),
}
