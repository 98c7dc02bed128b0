import { isDone } from '#model/reply.ts'
import { isDayMeant } from '#src/app/dayAhead.ts'
import { owedOf, withinBalances } from '#src/app/document/amounts.ts'
import { stockRefusal } from '#src/app/document/checks.ts'
import { forgetBalances, maybeSaved, unsavedText, useDocumentEntry } from '#src/app/document/entry.ts'
import { customerOf } from '#src/app/document/parties.ts'
import { deliveryTerms, pendingLine } from '#src/app/document/reserve/delivery.ts'
import { sellsBelowCost } from '#src/app/document/sale/belowCost.ts'
import { accountOf, placeOf, type StoreLists } from '#src/app/document/storeLists.ts'
import { tellRate } from '#src/app/document/takeCart.ts'
import { translateTxt } from '#src/app/language.ts'
import { troubleOf } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpReserveOrder } from '#src/datas/reserve.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { showModal, whileLoading, whileSaving } from '#src/runtime/dialogs.ts'
import { unlessLeft } from '#src/runtime/leaving.ts'
import { navigateBack } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { singly } from '#src/utils/slips.ts'
import { txt } from '#src/utils/written.ts'
import { balanceQuestion, deliveryRefusal } from './checks.ts'
import { deliveredSale, handedOn, overtaken, type DeliveryForm } from './form.ts'

/** Answers what a press on "发货" does: one sale, however often it is pressed. */
export const useDelivering = (delivery: DeliveryForm, lists: StoreLists) => {
  const { tell, fits, refuse, resume, sendForm, finish, finishSale } = useDocumentEntry({
    forms: () => [delivery.form],
    noAnswer: maybeSaved,
  })
  resume(delivery.form)

  /** Whether there is enough of the goods; says what is missing. */
  const isInStock = async () => {
    // What no answer came for may have left the stock already: the server knows.
    if (delivery.form.isUnanswered) return true
    const { items } = delivery.form
    const reply = await unlessLeft(whileLoading(translateTxt('业务处理中'), () =>
      httpProduct.postProductPrice(items.map(({ ProductID }) => ProductID))))
    if (reply.ret !== 200) {
      void tell(troubleOf(reply, txt('保存单据失败')))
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
    if (refusal || !fits() || !await isDayMeant(delivery.form, delivery.form.date)) return false
    const question = balanceQuestion(delivery)
    if (question && !await showModal({ title: translateTxt('警告！'), content: translateTxt(question) })) return false
    return await isInStock() && (!await sellsBelowCost(delivery.form) || showModal({ content: translateTxt('siml_销售小于采购开单') }))
  }

  /**
   * After a refusal: the customer was served elsewhere, or somebody has delivered or changed the reservation meanwhile.
   * Shows what he has, and what is left to deliver.
   */
  const lookAgain = async (isOvertaken: boolean) => {
    const [{ Data }, { Data: units = [] }] = isOvertaken
      ? await Promise.all([httpReserveOrder.getReserveOrderInfo(delivery.orderId), httpProduct.getUnits()])
      : [{}, {}]
    // What got no answer may have been paid and delivered itself: what was typed stays.
    if (delivery.form.isUnanswered) {
      if (Data) delivery.Version = Data.ReserveOrder.Version
      return
    }
    const { CustomerID, Name: CustomerName } = delivery.customer
    const customer = await customerOf(Data?.ReserveOrder ?? { CustomerID, CustomerName })
    if (!customer) return
    if (Data) {
      Object.assign(delivery, overtaken(
        delivery,
        Data.ReserveOrder,
        Data.ReserveOrderProducts.map(line => pendingLine(line, units)),
      ))
    }
    Object.assign(delivery, customer.CustomerID === CustomerID ? { customer } : handedOn(delivery, customer))
    delivery.form = withinBalances(delivery.form, deliveryTerms(delivery))
  }

  return singly(async () => {
    const { form, accountId } = delivery
    // A card that held less than was typed for it pays only that by now. It was said, and the person goes on from there.
    if (!await isAccepted() || delivery.form !== form) return
    const choices = {
      OperatorID: form.OperatorID,
      WarehouseID: placeOf(form.WarehouseID, lists.warehouses),
      SettleAccountID: accountOf(lists.accounts, accountId)?.SettleAccountID ?? accountId,
    }
    const reply = await sendForm(
      form,
      () => httpSalesOrder.postSalesOrderInfo(deliveredSale(delivery, choices, owedOf(form) > 0)),
      () => { delivery.isSaved = true },
    )
    // Whoever goes back sees what is still to be delivered then.
    if (delivery.isSaved || form.isUnanswered || reply.ret === -409) storage.set('isEditBack', true)
    if (!isDone(reply)) {
      const told = tell(unsavedText(reply))
      if (reply.ret) await lookAgain(reply.ret === -409)
      const { form: today } = delivery
      // Others have delivered all of it: the reservation shows what became of it.
      if (!today.items.length) await finish(unsavedText(reply))
      else void told.then(() => tellRate(form, today))
      return
    }
    forgetBalances()
    // Past the reservation.
    await finishSale(form, Number(reply.Data), () => {
      storage.remove('isEditBack')
      navigateBack(2)
    })
  })
}
