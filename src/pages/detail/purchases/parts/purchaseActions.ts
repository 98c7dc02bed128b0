import type { PurchaseOrder } from '#model/purchase.ts'
import { spreadTotalOverUnpricedLines } from '#src/app/document/amounts.ts'
import { confirmNegativeStock } from '#src/app/document/stockShortage.ts'
import { printedPurchase } from '#src/app/document/purchase/purchaseRecords.ts'
import {
  editedPurchaseRefusal, purchaseTerms, refreshStockAndReturnable, purchaseToSend, supplierWithoutPurchaseDebt, type PurchaseView,
} from '#src/app/document/purchase/purchaseView.ts'
import { startReturn } from '#src/app/document/returns.ts'
import { type ListedDocument, useSavedDocumentActions, updateListedDocument } from '#src/app/document/savedDocument.ts'
import { deletionLinesToSend } from '#src/app/document/savedForm.ts'
import { accountOrDefault, operatorName, operatorOptions, type StoreLists } from '#src/app/document/storeLists.ts'
import { findLatestRefusal } from '#src/app/formSubmit.ts'
import type { useRecord } from '#src/app/record.ts'
import { txt } from '#src/utils/txt.ts'
import { createPrintAction } from '../../parts/savedGoods.ts'
import type { PurchaseKind } from './purchaseKinds.ts'

/** The products that a purchase has added to the stock: none before they arrive, and none for a return. */
const goodsPutInStock = ({ isReturn, stored: { PurchaseOrder: { IsArrival, WarehouseID }, PurchaseOrderProducts: lines } }: PurchaseView) =>
  isReturn || IsArrival === 0 ? undefined : { WarehouseID, lines }

/** The actions of the buttons on the page of a saved purchase or purchase return. */
export const usePurchaseActions = (kind: PurchaseKind, record: ReturnType<typeof useRecord<PurchaseView>>, lists: StoreLists) => {
  const saved = useSavedDocumentActions(kind.changes, record, {
    date: ({ saleShipment }) => saleShipment.date,
    lists,
    isLinked: () => record.item?.relevancePayOrder !== undefined,
    receivedGoods: () => record.item && goodsPutInStock(record.item),
    isUnderway: () => record.item?.stored.PurchaseOrder.IsArrival === 0,
  })

  const edit = async () => { if (await saved.mayChange('edit')) record.edit() }

  const toListedDocument = (order: PurchaseOrder): ListedDocument => {
    const { Pay, SettleAccountID, SupplierID, SupplierName, OrderDate } = order
    const { SettleAccountName } = accountOrDefault(lists.accounts, SettleAccountID) ?? {}
    return {
      Pay, SettleAccountName, SupplierID, SupplierName, CounterpartyName: SupplierName, name: SupplierName,
      OrderDate: OrderDate.slice(0, 16), IsDelStatus: false, ...kind.toListFields(order),
    }
  }

  const toPrintInfo = (purchase: PurchaseView) => {
    const { PurchaseOrder: order, PurchaseOrderProducts } = purchaseToSend(purchase)
    const { stored: { PurchaseOrder: before }, relevancePayOrder: payment } = purchase
    const settledBy = payment && { number: `FKD${payment.OrderID}`, HasCredit: payment.HasCredit, OpenAmount: before.OpenAmount }
    const currentOrder = {
      PurchaseOrder: { ...order, OrderDate: order.OrderDate.replace('T', ' ') },
      PurchaseOrderProducts: PurchaseOrderProducts.filter(({ Amount }) => Amount),
    }
    return {
      ...printedPurchase(
        order.OrderID, currentOrder, purchase.saleShipment, supplierWithoutPurchaseDebt(purchase), purchase.isReturn, settledBy,
      ),
      UserName: operatorName(operatorOptions(lists.operators, before), order.OperatorID) ?? '',
    }
  }

  const save = async (purchase: PurchaseView, next?: () => void) => {
    if (record.isEditing) purchase.saleShipment = spreadTotalOverUnpricedLines(purchase.saleShipment, purchaseTerms(purchase))
    const refusal = record.isEditing
      ? await findLatestRefusal(() => editedPurchaseRefusal(purchase), () => refreshStockAndReturnable(purchase), saved.isMaybeSaved())
      : undefined
    if (refusal) return void saved.refuse(refusal)
    if (!await saved.isAccepted()) return
    if (record.isEditing && !saved.isMaybeSaved() && !await confirmNegativeStock(goodsPutInStock(purchase), purchase.saleShipment.items)) {
      return
    }
    if (!await saved.save(() => kind.put(purchase), purchase.saleShipment)) return
    updateListedDocument(toListedDocument(purchaseToSend(purchase).PurchaseOrder))
    await saved.finish(txt('保存单据成功'), next)
  }

  const print = createPrintAction(kind, record, save, toPrintInfo)

  const remove = async ({ stored: { PurchaseOrder: { OrderID, Version }, PurchaseOrderProducts } }: PurchaseView) => {
    if (!await saved.remove(() => kind.remove({
      PurchaseOrder: { OrderID, Version },
      PurchaseOrderProducts: deletionLinesToSend(OrderID, PurchaseOrderProducts),
    }))) return
    updateListedDocument({ IsDelStatus: true })
    await saved.finish(txt('删除单据成功'))
  }

  const openReturn = ({
    stored: { PurchaseOrder: { OrderID: PurchaseOrderID, IsArrival }, Returnable: returnable },
    saleShipment,
    supplier,
  }: PurchaseView) => {
    if (IsArrival === 0) return void saved.tell(txt('货品还没有到货，不能退货，请修改或删除该采购单'))
    const isOpen = returnable && startReturn(saleShipment, supplier, { PurchaseOrderID, returnable }, { hover: 1, purchaseButtonTag: 2 })
    if (!isOpen) void saved.tell(txt('该单据的货品已全部退回'))
  }

  return { ...saved, edit, save, print, remove, openReturn }
}
