import { spreadTotalOverUnpricedLines } from '#src/app/document/amounts.ts'
import { confirmNegativeStock } from '#src/app/document/stockShortage.ts'
import { startReturn } from '#src/app/document/returns.ts'
import { saveExpressAndSendSms } from '#src/app/document/sale/expressNote.ts'
import { printedSale } from '#src/app/document/sale/saleRecords.ts'
import { limitPaymentsToLatestBalances, limitPaymentsToBalances, refreshStockAndBalances, saleTerms, saleToSend, type SaleView } from '#src/app/document/sale/saleView.ts'
import { settledLabel } from '#src/app/document/sale/savedSale.ts'
import { type ListedDocument, useSavedDocumentActions, updateListedDocument } from '#src/app/document/savedDocument.ts'
import { deletionLinesToSend } from '#src/app/document/savedForm.ts'
import { accountOrDefault, operatorName, operatorOptions, type StoreLists } from '#src/app/document/storeLists.ts'
import { findLatestRefusal } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import type { useRecord } from '#src/app/record.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { txt } from '#src/utils/txt.ts'
import { createPrintAction } from '../../parts/savedGoods.ts'
import type { SaleKind } from './saleKinds.ts'

/** In the list of documents, returns have negative amounts. */
const toListedDocument = (sale: SaleView, { accounts }: StoreLists): ListedDocument => {
  const {
    TotalPriceFinal, Pay, CardPay, SettleAccountID, LabelID, CustomerID, CustomerName,
    SalesOtherIncome, SalesOtherExpend, OrderDate,
  } = saleToSend(sale).SalesOrder
  return {
    Pay, CardPay, SettleAccountName: accountOrDefault(accounts, SettleAccountID)?.SettleAccountName,
    TotalPriceFinal: sale.isReturn ? -TotalPriceFinal : TotalPriceFinal, LabelID,
    CustomerID, CustomerName, CounterpartyName: CustomerName, name: CustomerName,
    SalesOtherIncome, SalesOtherExpend, OrderDate: OrderDate.slice(0, 16), IsDelStatus: false, IsRepayment: undefined,
  }
}

/** The products that a sales return has added to the stock. Deleting the return takes them out again. */
const goodsPutInStock = ({ isReturn, stored: { SalesOrder: { WarehouseID }, SaleOrderProducts: lines } }: SaleView) =>
  isReturn ? { WarehouseID, lines } : undefined

/** The actions of the buttons on the page of a saved sale or sales return. */
export const useSaleActions = (kind: SaleKind, record: ReturnType<typeof useRecord<SaleView>>, lists: StoreLists) => {
  const saved = useSavedDocumentActions(kind.changes, record, {
    date: ({ saleShipment }) => saleShipment.date,
    lists,
    isLinked: () => Boolean(record.item?.relevancePayOrder.length),
    receivedGoods: () => record.item && goodsPutInStock(record.item),
    refreshAfterRefusal: async () => { if (record.item) await limitPaymentsToLatestBalances(record.item) },
  })

  const edit = async () => { if (await saved.mayChange('edit')) record.edit() }

  /** Returns whether the sale was saved. If not, the user has been told why. */
  const trySave = async (sale: SaleView) => {
    if (record.isEditing) sale.saleShipment = spreadTotalOverUnpricedLines(sale.saleShipment, saleTerms(sale))
    // Only edits need a check. Without one, this saves a return before printing, or removes the label "settled" from a sale.
    const refusal = record.isEditing
      ? await findLatestRefusal(() => kind.refusal(sale), () => refreshStockAndBalances(sale), saved.isMaybeSaved())
      : undefined
    if (refusal?.mayBeOutdated) limitPaymentsToBalances(sale)
    if (refusal) void saved.refuse(refusal)
    if (refusal || !await saved.isAccepted()) return false
    const question = kind.question?.(sale)
    if (question && !await showModal({ content: question })) return false
    if (record.isEditing && !saved.isMaybeSaved() && !await confirmNegativeStock(goodsPutInStock(sale), sale.saleShipment.items)) {
      return false
    }
    const isSaved = await saved.save(() => kind.put(saleToSend(sale)), sale.saleShipment)
    if (isSaved) updateListedDocument(toListedDocument(sale, lists))
    return isSaved
  }

  const toPrintInfo = (sale: SaleView) => {
    const { SalesOrder, SaleOrderProducts } = saleToSend(sale)
    const { stored: { SalesOrder: before }, relevancePayOrder: [receipt] } = sale
    const currentOrder = { SalesOrder, SaleOrderProducts: SaleOrderProducts.filter(({ Amount }) => Amount) }
    const settledBy = receipt && { number: `SKD${receipt.OrderID}`, HasCredit: receipt.HasCredit, OpenAmount: before.OpenAmount }
    return {
      ...printedSale(SalesOrder.OrderID, currentOrder, sale.saleShipment, saleTerms(sale).customer, sale.isReturn, settledBy),
      UserName: operatorName(operatorOptions(lists.operators, before), SalesOrder.OperatorID) ?? '',
    }
  }

  const save = async (sale: SaleView, next?: () => void) => {
    if (record.isEditing && !await saved.mayChange('edit') || !await trySave(sale)) return
    await saved.finishSale(sale.saleShipment, sale.stored.SalesOrder.OrderID, next)
  }

  /** Saves an express note without its sale: most products are sent after payment, when the sale can no longer be edited. */
  const saveExpressNote = async ({ saleShipment, stored }: SaleView) => {
    const { expressItem } = saleShipment
    if (!expressItem) return
    saleShipment.expressItem = undefined
    const sms = await saveExpressAndSendSms(expressItem, stored.SalesOrder.OrderID)
    void record.load()
    if (sms !== undefined) await saved.tell(txt('保存成功'))
    if (sms) await saved.tell(sms)
  }

  const share = async (sale: SaleView) => {
    const open = () => navigateTo(pageUrl('/pages/share/shareSalesOrder', { orderID: sale.stored.SalesOrder.OrderID }))
    if (!record.isEditing) return open()
    if (!await showModal({ content: translateTxt('是否保存当前单据并转发?') })) return
    await save(sale, () => {
      open()
      record.saved()
      void record.load()
    })
  }

  const print = createPrintAction(kind, record, save, toPrintInfo)

  const remove = async ({ stored: { SalesOrder: { OrderID, Version }, SaleOrderProducts } }: SaleView) => {
    if (!await saved.remove(() => kind.remove({
      SalesOrder: { OrderID, Version },
      SaleOrderProducts: deletionLinesToSend(OrderID, SaleOrderProducts),
    }))) return
    updateListedDocument({ IsDelStatus: true })
    await saved.finish(txt('删除单据成功'))
  }

  const openReturn = ({
    stored: { SalesOrder: { OrderID: SalesOrderID, OperatorID, OperatorName: name = '' }, Returnable: returnable },
    saleShipment,
    customer,
  }: SaleView) => {
    const isOpen = returnable && startReturn(
      saleShipment,
      customer,
      { SalesOrderID, returnable, OperatorID, seller: { id: OperatorID, name } },
      { hover: 0, saleButtonTag: 2 },
    )
    if (!isOpen) void saved.tell(txt('该单据的货品已全部退回'))
  }

  /** Removes the label "settled" from a sale whose receipt was deleted. */
  const unsettle = async (sale: SaleView) => {
    const { labels } = sale.saleShipment
    if (!labels.includes(settledLabel)) return updateListedDocument(toListedDocument(sale, lists))
    sale.saleShipment.labels = labels.filter(label => label !== settledLabel)
    if (!await trySave(sale)) return
    void saved.tell(txt('保存单据成功'))
    await record.load()
  }

  return { ...saved, edit, save, saveExpressNote, share, print, remove, openReturn, unsettle }
}
