import type { ProductComponent } from '#model/goods.ts'
import { done, get } from '#server/http.ts'

export const componentRoutes = [
  get('/productcomponents/:parentProduct', ({ db, StoreID, params }) => done(db.all<ProductComponent>(`
    select productcomponent.*, ProductName, ProductPic, UnitID, coalesce(nullif(UnitCost, 0), PurchaseCost) as Price
    from productcomponent join product on ProductID = ChildProductID
    where productcomponent.StoreID = ? and ParentProductID = ? order by ProductComponentID`, StoreID, Number(params.parentProduct)))),
]
