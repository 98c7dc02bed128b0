import type { Reply, SavedID } from '#model/reply.ts'
import type { Choices } from '#src/app/document/records.ts'
import { purchaseExpressFee } from '#src/app/document/purchaseRecords.ts'
import { isDone } from '#src/app/entry.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import type { Billing } from './billing.ts'

/** Saves the freight ahead of the purchase that names it, and answers its id. Should the purchase be refused, the same record goes along with the next try. */
export const saveFreight = async (bill: Billing, { OperatorID, SettleAccountID }: Choices): Promise<Reply<SavedID>> => {
  const form = bill.forms.purchaseShipment
  if (!form.PurchaseExpressFeePrice) return { ret: 200, Data: 0 }
  const fee = purchaseExpressFee(form, bill.supplier, { OperatorID, SettleAccountID: bill.purchaseExpress.SettleAccountID || SettleAccountID })
  const reply = await httpPurchaseOrder.creatPurchaseExpressFee(fee)
  if (isDone(reply)) form.PurchaseExpressFeeID = Number(reply.Data)
  return reply
}
