import { z } from 'zod'
import type { ProductComponent } from '#model/goods.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { int, quantity, text } from '#server/requests/fields.ts'
import { get, post } from '#server/requests/http.ts'

const componentFields = z.array(z.object({ ParentProductID: int, ChildProductID: int, Amount: quantity, Desc: text }))

export const componentRoutes = [
  get('/productcomponents/:parentProduct', ({ db, StoreID, params }) => done(db.all<ProductComponent>(`
    select productcomponent.*, ProductName, ProductPic, Spec, UnitID, IsZeroStock, RetailPrice as Price
    from productcomponent join product on ProductID = ChildProductID
    where productcomponent.StoreID = ? and ParentProductID = ?
    order by ProductComponentID`, StoreID, Number(params.parentProduct))), everyone),

  /** Replaces the whole list of parts of an assembled product. */
  post('/productcomponent', componentFields, ({ db, StoreID }, rows) => {
    const ParentProductID = rows[0]?.ParentProductID ?? refuse('请先选择货品')
    const isProduct = (ProductID: number) => db.get('select 1 from product where StoreID = ? and ProductID = ?', StoreID, ProductID)
    if (
      !isProduct(ParentProductID)
      || !rows.every(({ ChildProductID }) => ChildProductID !== ParentProductID && isProduct(ChildProductID))
    ) refuse('该货品不存在或已被删除')
    if (rows.some(({ Amount }) => Amount <= 0)) refuse('货品数量不能为0')
    db.run('delete from productcomponent where StoreID = ? and ParentProductID = ?', StoreID, ParentProductID)
    for (const row of rows) db.insert('productcomponent', { ...row, StoreID, ParentProductID })
    return created()
  }, everyone),
]
