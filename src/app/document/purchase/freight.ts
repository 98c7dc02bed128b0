import { isDone, type Reply, type IDOrRefusal } from '#model/reply.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import type { Choices } from '#src/app/document/records.ts'
import type { ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { freightToSend } from './purchaseRecords.ts'

export interface Freight {
  Pay: number
  SettleAccountID: number
}

/** Saves the freight before its purchase, which needs the id. If the purchase is refused, the next attempt uses the same freight record. */
export const saveFreight = async (
  form: GoodsForm,
  supplier: ChosenSupplier,
  choices: Pick<Choices, 'OperatorID' | 'SettleAccountID'>,
  OrderDate?: string,
): Promise<Reply<IDOrRefusal>> => {
  if (!form.PurchaseExpressFeePrice) return { ret: 200, Data: 0 }
  const fee = freightToSend(form, supplier, choices)
  const reply = await httpPurchaseOrder.creatPurchaseExpressFee({ ...fee, OrderDate: OrderDate ?? fee.OrderDate })
  if (isDone(reply)) form.PurchaseExpressFeeID = Number(reply.Data)
  return reply
}
