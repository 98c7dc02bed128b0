import { isDone } from '#model/reply.ts'
import { confirmFutureDate } from '#src/app/confirmFutureDate.ts'
import { unpaidGoodsAmount, withPaymentsInBalance } from '#src/app/document/amounts.ts'
import { stockRefusal } from '#src/app/document/refusals.ts'
import { clearCachedBalances, maybeSavedText, unsavedText, useDocumentSubmit } from '#src/app/document/documentSubmit.ts'
import { fetchDocumentCustomer } from '#src/app/document/latestParties.ts'
import { deliveryTerms, pendingLine } from '#src/app/document/reserve/delivery.ts'
import { sellsBelowCost } from '#src/app/document/sale/belowCost.ts'
import { accountOf, resolveWarehouseID, type StoreLists } from '#src/app/document/storeLists.ts'
import { showRateChange } from '#src/app/document/takeCart.ts'
import { translateTxt } from '#src/app/language.ts'
import { errorText } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpReserveOrder } from '#src/datas/reserve.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { showModal, whileLoading, whileSaving } from '#src/runtime/dialogs.ts'
import { ifStillOnPage } from '#src/runtime/leaveGuard.ts'
import { navigateBack } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { ignoreWhileRunning } from '#src/utils/accidentalTaps.ts'
import { txt } from '#src/utils/txt.ts'
import { underpaymentQuestion, deliveryRefusal } from './deliveryRefusal.ts'
import { toDeliverySale, withNewCustomer, withLatestReservation, type DeliveryForm } from './deliveryForm.ts'

/** Answers what a press on "发货" does: one sale, however often it is pressed. */
export const useDeliverySubmit = (delivery: DeliveryForm, lists: StoreLists) => {
  const { tell, hasValidTexts, refuse, resume, sendForm, finish, finishSale } = useDocumentSubmit({
    forms: () => [delivery.form],
    noAnswer: maybeSavedText,
  })
  resume(delivery.form)

  /** Whether there is enough of the goods; says what is missing. */
  const isInStock = async () => {
    // What no answer came for may have left the stock already: the server knows.
    if (delivery.form.isUnanswered) return true
    const { items } = delivery.form
    const reply = await ifStillOnPage(whileLoading(translateTxt('业务处理中'), () =>
      httpProduct.postProductPrice(items.map(({ ProductID }) => ProductID))))
    if (reply.ret !== 200) {
      void tell(errorText(reply, txt('保存单据失败')))
      return false
    }
    const goods = new Map(reply.Data?.map(row => [row.ProductID, row]))
    const refusal = stockRefusal({
      ...delivery.form,
      items: items.map(line => ({
        ...line,
        Amount: goods.get(line.ProductID)?.Amount,
        IsZeroStock: goods.get(line.ProductID)?.IsZeroStock,
      })),
    })
    if (!refusal) return true
    // Whoever delivered the same order just now has taken the goods: the server says so.
    const { Data: order } = await whileSaving(() => httpReserveOrder.getReserveOrderInfo(delivery.orderId))
    if (order && order.ReserveOrder.Version !== delivery.Version) return true
    await refuse(refusal)
    return false
  }

  const isAccepted = async () => {
    const refusal = deliveryRefusal(delivery)
    if (refusal) void refuse(refusal)
    if (refusal || !hasValidTexts() || !await confirmFutureDate(delivery.form, delivery.form.date)) return false
    const question = underpaymentQuestion(delivery)
    if (question && !await showModal({ title: translateTxt('警告！'), content: translateTxt(question) })) return false
    return await isInStock() && (!await sellsBelowCost(delivery.form) || showModal({ content: translateTxt('siml_销售小于采购开单') }))
  }

  /**
   * After a refusal: the customer was served elsewhere, or somebody has delivered or changed the reservation meanwhile.
   * Shows what he has, and what is left to deliver.
   */
  const refreshDelivery = async (isConflict: boolean) => {
    const [{ Data }, { Data: units = [] }] = isConflict
      ? await Promise.all([httpReserveOrder.getReserveOrderInfo(delivery.orderId), httpProduct.getUnits()])
      : [{}, {}]
    // What got no answer may have been paid and delivered itself: what was typed stays.
    if (delivery.form.isUnanswered) {
      if (Data) delivery.Version = Data.ReserveOrder.Version
      return
    }
    const { CustomerID, Name: CustomerName } = delivery.customer
    const customer = await fetchDocumentCustomer(Data?.ReserveOrder ?? { CustomerID, CustomerName })
    if (!customer) return
    if (Data) {
      Object.assign(delivery, withLatestReservation(
        delivery,
        Data.ReserveOrder,
        Data.ReserveOrderProducts.map(line => pendingLine(line, units)),
      ))
    }
    Object.assign(delivery, customer.CustomerID === CustomerID ? { customer } : withNewCustomer(delivery, customer))
    delivery.form = withPaymentsInBalance(delivery.form, deliveryTerms(delivery))
  }

  return ignoreWhileRunning(async () => {
    const { form, accountId } = delivery
    // A card that held less than was typed for it pays only that by now. It was said, and the person goes on from there.
    if (!await isAccepted() || delivery.form !== form) return
    const choices = {
      OperatorID: form.OperatorID,
      WarehouseID: resolveWarehouseID(form.WarehouseID, lists.warehouses),
      SettleAccountID: accountOf(lists.accounts, accountId)?.SettleAccountID ?? accountId,
    }
    const reply = await sendForm(
      form,
      () => httpSalesOrder.postSalesOrderInfo(toDeliverySale(delivery, choices, unpaidGoodsAmount(form) > 0)),
      () => { delivery.isSaved = true },
    )
    // Whoever goes back sees what is still to be delivered then.
    if (delivery.isSaved || form.isUnanswered || reply.ret === -409) storage.set('isEditBack', true)
    if (!isDone(reply)) {
      const told = tell(unsavedText(reply))
      if (reply.ret) await refreshDelivery(reply.ret === -409)
      const { form: refreshedForm } = delivery
      // Others have delivered all of it: the reservation shows what became of it.
      if (!refreshedForm.items.length) await finish(unsavedText(reply))
      else void told.then(() => showRateChange(form, refreshedForm))
      return
    }
    clearCachedBalances()
    // Past the reservation.
    await finishSale(form, Number(reply.Data), () => {
      storage.remove('isEditBack')
      navigateBack(2)
    })
  })
}
