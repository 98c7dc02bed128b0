import { isDone } from '#model/reply.ts'
import { confirmFutureDate } from '#src/app/confirmFutureDate.ts'
import { unpaidGoodsAmount, withPaymentsWithinBalance } from '#src/app/document/amounts.ts'
import { stockRefusal } from '#src/app/document/refusals.ts'
import { invalidateCachedStockAndDebts, maybeSavedText, saveFailureText, useDocumentSubmit } from '#src/app/document/documentSubmit.ts'
import { fetchDocumentCustomer } from '#src/app/document/latestParties.ts'
import { deliveryPaymentTerms, pendingLine } from '#src/app/document/reserve/delivery.ts'
import { sellsBelowCost } from '#src/app/document/sale/belowCost.ts'
import { accountOrDefault, warehouseIDOrMainIfZero, type StoreLists } from '#src/app/document/storeLists.ts'
import { notifyOfDiscountChange } from '#src/app/document/takeCart.ts'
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
import { toDeliverySale, withAnotherCustomer, withLatestReservation, type DeliveryForm } from './deliveryForm.ts'

/** Returns what the button "发货" does. However often it is pressed, it creates only one sale. */
export const useDeliverySubmit = (delivery: DeliveryForm, lists: StoreLists) => {
  const { tell, hasValidTexts, refuse, resume, sendForm, finish, finishSale } = useDocumentSubmit({
    forms: () => [delivery.form],
    noAnswer: maybeSavedText,
  })
  resume(delivery.form)

  /** Whether the stock is sufficient. If not, the user is told what is missing. */
  const isInStock = async () => {
    // After a lost reply, the sale may already have taken its products from the stock. Only the server can tell.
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
    // If the reservation has changed, another user may just have delivered these products. Send the sale anyway, since the
    // server then refuses it with this reason.
    const { Data: order } = await whileSaving(() => httpReserveOrder.getReserveOrderInfo(delivery.orderId))
    if (order && order.ReserveOrder.Version !== delivery.Version) return true
    await refuse(refusal)
    return false
  }

  const passesAllChecks = async () => {
    const refusal = deliveryRefusal(delivery)
    if (refusal) void refuse(refusal)
    if (refusal || !hasValidTexts() || !await confirmFutureDate(delivery.form, delivery.form.date)) return false
    const question = underpaymentQuestion(delivery)
    if (question && !await showModal({ title: translateTxt('警告！'), content: translateTxt(question) })) return false
    return await isInStock() && (!await sellsBelowCost(delivery.form) || showModal({ content: translateTxt('siml_销售小于采购开单') }))
  }

  /**
   * Updates the form after a refusal: the customer's balances and, if another user has changed the reservation or
   * delivered from it (`isConflict`), what is left to deliver.
   */
  const refreshDelivery = async (isConflict: boolean) => {
    const [{ Data }, { Data: units = [] }] = isConflict
      ? await Promise.all([httpReserveOrder.getReserveOrderInfo(delivery.orderId), httpProduct.getUnits()])
      : [{}, {}]
    // After a lost reply, the sale may already be saved and have changed this data itself, so all input stays.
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
    Object.assign(delivery, customer.CustomerID === CustomerID ? { customer } : withAnotherCustomer(delivery, customer))
    delivery.form = withPaymentsWithinBalance(delivery.form, deliveryPaymentTerms(delivery))
  }

  return ignoreWhileRunning(async () => {
    const { form, accountId } = delivery
    // `MemberCard` may read the latest card balance during the checks. If less money was left than the entered payment, it has
    // told the user and replaced the form: they have to press again.
    if (!await passesAllChecks() || delivery.form !== form) return
    const choices = {
      OperatorID: form.OperatorID,
      WarehouseID: warehouseIDOrMainIfZero(form.WarehouseID, lists.warehouses),
      SettleAccountID: accountOrDefault(lists.accounts, accountId)?.SettleAccountID ?? accountId,
    }
    const reply = await sendForm(
      form,
      () => httpSalesOrder.postSalesOrderInfo(toDeliverySale(delivery, choices, unpaidGoodsAmount(form) > 0)),
      () => { delivery.isSaved = true },
    )
    // The page of the reservation then reads again what is still to be delivered.
    if (delivery.isSaved || form.isUnanswered || reply.ret === -409) storage.set('isEditBack', true)
    if (!isDone(reply)) {
      const noticeClosed = tell(saveFailureText(reply))
      if (reply.ret) await refreshDelivery(reply.ret === -409)
      const { form: refreshedForm } = delivery
      // Others have delivered everything: go back to the reservation.
      if (!refreshedForm.items.length) await finish(saveFailureText(reply))
      else void noticeClosed.then(() => notifyOfDiscountChange(form, refreshedForm))
      return
    }
    invalidateCachedStockAndDebts()
    // Go back past the page of the reservation.
    await finishSale(form, Number(reply.Data), () => {
      storage.remove('isEditBack')
      navigateBack(2)
    })
  })
}
