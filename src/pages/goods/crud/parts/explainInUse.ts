/*
 * Names the kind of document that keeps a product from being deleted, and leads there if the user
 * confirms the modal. The number in the server's reply picks an entry of a table, which gives the
 * name for the message and a function that takes the product. Page and tab are fixed when the
 * table is built, so the product is the only thing still to be passed.
 */
import type { Product } from '#model/goods.ts'
import { openHistory } from '#src/app/goods/goodsActions.ts'
import { fillTxt, translateTxt } from '#src/app/language.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Path } from '#src/runtime/routes.ts'
import { txt } from '#src/utils/txt.ts'

/**
 * Returns a function, so that an entry holds only its tab until the blocked product is known.
 */
const createHistoryOpener = (tab: number) => (goods: Product) => openHistory(goods, tab)

/**
 * Passes the tab as `switchTab` next to the product's id and name, so the target page gets both
 * from its address.
 */
const createPageOpener = (page: Path, tab: number) =>
  ({ ProductID, ProductName }: Product) => navigateTo(pageUrl(page, { switchTab: tab, id: ProductID, ProductName }))

const documentsPage = '/pages/detail/detail'
const templatesPage = '/pages/personal/pages/personal/templateManage/templateManage'

/** The documents that can keep a product from being deleted, by the number in the server's reply. `open` leads to them. */
const blockingUses: Partial<Record<number, { name: string, open: (goods: Product) => void }>> = txt({
  [-1]: { name: '销售业务', open: createHistoryOpener(0) },
  [-2]: { name: '进货业务', open: createHistoryOpener(2) },
  [-3]: { name: '进货退货业务', open: createHistoryOpener(3) },
  [-4]: { name: '销售退货业务', open: createHistoryOpener(1) },
  [-5]: { name: '盘点业务', open: createPageOpener(documentsPage, 3) },
  [-6]: { name: '报损业务', open: createPageOpener(documentsPage, 3) },
  [-7]: { name: '报价模板业务', open: createPageOpener(templatesPage, 0) },
  [-8]: { name: '销售模板业务', open: createPageOpener(templatesPage, 1) },
  [-9]: { name: '推广报价业务', open: createPageOpener(documentsPage, 4) },
  [-10]: { name: '推广订单业务', open: createPageOpener(documentsPage, 4) },
  [-11]: { name: '预订单业务', open: createPageOpener('/pages/index/orderList/orderList', 3) },
  [-13]: { name: '预订单模板业务', open: createPageOpener(templatesPage, 2) },
  [-12]: { name: '出入库业务', open: () => navigateTo('/pages/warehouse/warehouseDetail/warehouseDetail') },
})

/** Says which kind of document keeps the product from being deleted, and then leads there. */
export const explainInUse = async (goods: Product, blockingDocumentKind = 0) => {
  // The default 0 and numbers without an entry give undefined: the message then says 其他业务, and
  // confirming it opens nothing.
  const business = blockingUses[blockingDocumentKind]
  const content = fillTxt('该货品已发生【{}】数据,请先删除相关数据再操作。', translateTxt(business?.name ?? '其他业务'))
  if (await showModal({ title: '', content })) business?.open(goods)
}
