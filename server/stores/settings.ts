/*
 * Answers the totals of the home screen, and reads and writes the StockInOut switch of the
 * caller's store. The totals come from one query, whose extra parameters narrow the counts of
 * customers and reservations to the caller's own where needed. The handler then rounds or hides
 * the money and adds the number of SMS left. Both reads are declared for `everyone`, the write
 * only for 'master'.
 */
import { z } from 'zod'
import type { Flag } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import type { StoreConfig, StoreSetting } from '#model/store.ts'
import { valueInTransitSql } from '#server/goods/productSql.ts'
import { hasWaitingGoods } from '#server/ledger/twoStepStock.ts'
import { everyone, may, operatorIDFilter } from '#server/requests/access.ts'
import { done, refuse } from '#server/requests/replies.ts'
import { flag, text } from '#server/requests/fields.ts'
import { get, post } from '#server/requests/http.ts'
import { reservationOperatorIDFilter } from '#server/reserve/deliveries.ts'
import { countSmsLeft } from '#server/sms/storeSms.ts'

/**
 * The numbers on the home screen, which must equal those in the lists behind them. Only products on sale count. Callers who
 * may not see the customers (?2) or reservations (?3) of others get the number of their own. A party's credit doesn't lower
 * the debts of others. Products without stock tracking have no stock, and walk-in parties no debt.
 */
const storeSummarySql = `
  select store.StoreID, AutoUpCustomerOffer,
    (select count(*) from product where product.StoreID = store.StoreID and Status = 1) as ProductCount,
    (select count(*) from customer where customer.StoreID = store.StoreID and ?2 in (0, OperatorID)) as CustomerCount,
    (select count(*) from supplier where supplier.StoreID = store.StoreID) as SupplierCount,
    coalesce(sum(case when Account = 'customer' then max(Units, 0) end), 0) / 10000.0 as CustomerDebt,
    coalesce(sum(case when Account = 'supplier' then max(Units, 0) end), 0) / 10000.0 as SupplierDebt,
    coalesce(sum(case when Account = 'stock' and ProductID > 0 then Units end), 0) / 10000.0 as StockCount,
    coalesce(sum(case when Account = 'stock' then Units * UnitCost end), 0) / 10000 + ${valueInTransitSql('product.Status = 1')} as TotalCost,
    (select count(*) from reserveorder
      where reserveorder.StoreID = store.StoreID and Status < 2 and ?3 in (0, OperatorID)) as ReserveOrderCount,
    (select round(coalesce(sum(TotalPriceFinal), 0), 2) from reserveorder
      where reserveorder.StoreID = store.StoreID and Status < 2) as ReserveOrderTotalPrice
  from store
  left join balance on balance.StoreID = store.StoreID and Account in ('customer', 'supplier', 'stock')
  left join product on Account = 'stock' and ProductID = ItemID and product.Status = 1
  where store.StoreID = ?1`

export const storeSettingRoutes = [
  get('/storesetting', call => {
    const { db, StoreID } = call
    // The two filters fill ?2 and ?3. With 0, `in (0, OperatorID)` holds for every row; with a
    // user's number, only for that operator's rows. ReserveOrderTotalPrice has no such filter, but
    // is set to 0 below for callers who may not see money.
    const found = db.get<StoreSetting>(
      storeSummarySql, StoreID, operatorIDFilter(call, Right.seeAllCustomers), reservationOperatorIDFilter(call),
    )
    ?? refuse('该店铺不存在或已被删除')
    // Only the owner and managers see amounts of money.
    const money = may(call)
      ? { TotalCost: cents(found.TotalCost) }
      : { TotalCost: 0, CustomerDebt: 0, SupplierDebt: 0, ReserveOrderTotalPrice: 0 }
    // `money` must come after `found` to overwrite its amounts. The counts stay as the query gave
    // them.
    return done<StoreSetting>({ ...found, ...money, SMSCount: countSmsLeft(call) })
  }, everyone),

  get('/store/config', ({ db, StoreID }) => {
    // A store that isn't found is treated like one whose switch is null, and both are refused
    // below.
    const { StockInOut } = db.get<{ StockInOut: Flag | null }>(
      'select StockInOut from store where StoreID = ?',
      StoreID,
    ) ?? { StockInOut: null }
    // The comparison with null matters: 0 is a valid answer, and a plain truth test would refuse
    // it.
    return StockInOut === null ? refuse('提交的内容有误，请检查后重试', 404) : done<StoreConfig>({ StockInOut })
  }, everyone),

  post('/store/configitem', z.object({ ConfigItem: text, ConfigItemValue: flag }), ({ db, StoreID }, { ConfigItem, ConfigItemValue }) => {
    if (ConfigItem !== 'StockInOut') refuse('提交的内容有误，请检查后重试')
    // Only switching off is checked. Stock orders that still wait must be carried out first, while
    // switching on is possible at any time.
    if (!ConfigItemValue && hasWaitingGoods({ db, StoreID })) refuse('还存在未执行完成的出入库单，请先执行完成再关闭')
    db.update('store', { StockInOut: ConfigItemValue }, { StoreID })
    return done()
  }, { only: 'master' }),
]
