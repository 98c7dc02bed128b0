import { z } from 'zod'
import type { StoreSetting } from '#model/store.ts'
import { flag, text } from '#server/fields.ts'
import { done, get, post, refuse } from '#server/http.ts'
import { smsLeft } from '#server/sms/storeSms.ts'

export const storeSettingRoutes = [
  get('/storesetting', call => {
    const { db, StoreID } = call
    const balances = db.get<Pick<StoreSetting, 'CustomerDebt' | 'SupplierDebt'>>(`
      select coalesce(sum(case when Account = 'customer' then Units end), 0) / 10000.0 as CustomerDebt,
        coalesce(sum(case when Account = 'supplier' then Units end), 0) / 10000.0 as SupplierDebt
      from balance where StoreID = ? and Account in ('customer', 'supplier')`, StoreID)
    const stock = db.get<Pick<StoreSetting, 'StockCount' | 'TotalCost'>>(`
      select coalesce(sum(Units), 0) / 10000.0 as StockCount, round(coalesce(sum(Units * UnitCost), 0) / 10000.0, 2) as TotalCost
      from balance join product on ProductID = ItemID and product.StoreID = balance.StoreID
      where balance.StoreID = ? and Account = 'stock' and IsZeroStock = 0`, StoreID)
    const counts = db.get<Omit<StoreSetting, 'CustomerDebt' | 'SupplierDebt' | 'StockCount' | 'TotalCost' | 'SMSCount'>>(`
      select StoreID, AutoUpCustomerOffer,
        (select count(*) from product where product.StoreID = store.StoreID) as ProductCount,
        (select count(*) from customer where customer.StoreID = store.StoreID) as CustomerCount,
        (select count(*) from supplier where supplier.StoreID = store.StoreID) as SupplierCount
      from store where StoreID = ?`, StoreID)
    return done({ ...counts, ...balances, ...stock, SMSCount: smsLeft(call), ReserveOrderCount: 0, ReserveOrderTotalPrice: 0 })
  }),

  get('/store/config', ({ db, StoreID }) => {
    const { StockInOut } = db.get<{ StockInOut: number | null }>('select StockInOut from store where StoreID = ?', StoreID) ?? { StockInOut: null }
    return StockInOut === null ? refuse('店铺还没有配置', 404) : done({ StockInOut })
  }),

  post('/store/configitem', z.object({ ConfigItem: text, ConfigItemValue: flag }), ({ db, StoreID }, { ConfigItem, ConfigItemValue }) => {
    if (ConfigItem !== 'StockInOut') refuse('没有这项配置')
    db.update('store', { StockInOut: ConfigItemValue }, { StoreID })
    return done()
  }, { only: 'master' }),
]
