import { asProduct, listColumns, stock, type ProductRow } from '#server/goods/records.ts'
import { done, get } from '#server/http.ts'

export const goodsLists = [
  get('/products', ({ db, StoreID }) =>
    done(db.all<ProductRow>(`select ${listColumns}, ${stock} as Amount from product where StoreID = ? order by ProductID desc`, StoreID).map(asProduct))),
]
