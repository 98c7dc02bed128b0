import { shallowRef } from 'vue'
import type { Customer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import type { PageQuery, Reply } from '#model/reply.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { fillTxt } from '#src/app/language.ts'
import { httpProduct } from '#src/datas/product.ts'
import { pageUrl } from '#src/runtime/address.ts'
import type { Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** A record that matches a search, but that the list leaves out. `text` names the record and the reason, `url` opens it. */
export interface HiddenMatch {
  text: string
  url: Url
}

/**
 * Why a list leaves out a record. `chosen` is the reason only if no other applies, since users can see the filter that they
 * have chosen.
 */
export const hiddenReasons = txt({
  stopped: '{}已停售', stockless: '{}是零库存货品', soldOut: '{}没有库存', soldOutHere: '{}在该仓库没有库存',
  noMember: '{}不是会员', noDebt: '{}没有欠款', chosen: '{}不符合筛选条件',
})

/**
 * "Not in this warehouse" if the store has several, since another one may have the product. `warehouseID` 0 means all
 * warehouses together.
 */
export const soldOutReason = (warehouseID: number) =>
  warehouseID && (storage.get('warehouseList')?.length ?? 0) > 1 ? hiddenReasons.soldOutHere : hiddenReasons.soldOut

/** Users who don't find their record among these type more of its name. */
export const maxHiddenMatches = 5

export const hiddenGoodsMatch = (goods: Product, reason: string): HiddenMatch =>
  ({ text: fillTxt(reason, goodsName(goods)), url: pageUrl('/pages/goods/crud/detail', { id: goods.ProductID }) })

export const hiddenCustomerMatch = ({ CustomerID, Name }: Pick<Customer, 'CustomerID' | 'Name'>, reason: string): HiddenMatch =>
  ({ text: fillTxt(reason, Name), url: pageUrl('/pages/index/guest/crud/detail', { CustomerID }) })

/**
 * For lists that the server searches. If a search finds nothing, `searchIfEmpty` searches the records that the list leaves out, too
 * (`searchAll`). The list waits for this second search, so that it doesn't say "no records" in the meantime.
 */
export const useHiddenMatches = <Row>(searchAll: (page: PageQuery) => Promise<Reply<Row[]>>, toHiddenMatch: (row: Row) => HiddenMatch) => {
  const rows = shallowRef<readonly HiddenMatch[]>([])
  let latestRequest = 0
  return {
    get rows() { return rows.value },
    searchIfEmpty: async <Answer extends Reply>(reply: Answer, search: string) => {
      const thisRequest = ++latestRequest
      const { Data = [] } = reply.ret === 200 && !reply.Amount && search.trim()
        ? await searchAll({ Page: 1, PageSize: maxHiddenMatches })
        : {}
      if (thisRequest === latestRequest) rows.value = Data.map(toHiddenMatch)
      return reply
    },
  }
}

/** `useHiddenMatches` for products. `reasonFor` returns why the list leaves one out; without a reason it is the chosen filter. */
export const useHiddenGoods = (
  Name: () => string,
  reasonFor: (goods: Product) => string | undefined,
  WarehouseID = 0,
) => useHiddenMatches(async page => {
  const { Data, ...reply } = await httpProduct.getWarehouseGoodsRest({
    WarehouseID, Warning: 0, Name: Name(), ProductTypeID: -1, OrderBy: 4, Zero: 0, ProductStatus: -1, RowsOnly: 1, ...page,
  })
  return { ...reply, Data: Data?.Products }
}, (goods: Product) => hiddenGoodsMatch(goods, reasonFor(goods) ?? hiddenReasons.chosen))
