import { z } from 'zod'
import type { BlockingGoods } from '#model/reply.ts'
import type { ReserveOrder, ReserveOrderProduct } from '#model/reserve.ts'
import { remainingLines } from '#model/returns.ts'
import { Right } from '#model/rights.ts'
import { cents, round } from '#model/rounding.ts'
import { shareOut, sumOf } from '#server/data/amounts.ts'
import { hasBarCodeSql } from '#server/goods/productSql.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { savePurchase } from '#server/purchases/savePurchase.ts'
import { deliveryDay, undeliveredTotalSql, findReservationsWithoutPurchase, type Delivery } from '#server/purchases/pendingPurchases.ts'
import { created, done, refusal, Refusal, refuse } from '#server/requests/replies.ts'
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import { dayWithCurrentTime, int, stamp } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'
import { removeReservation } from '#server/reserve/saveReservation.ts'
import { purchase, sale, salesReturn } from '#server/trade/orders.ts'

interface SupplierLine extends Pick<
  ReserveOrderProduct,
  'ProductID' | 'ProductName' | 'ProductPic' | 'Amount' | 'Price' | 'TotalPrice' | 'TotalPriceFinal' | 'Desc'
> {
  OrderProductID: number
  Spec: string
  /** The name of the unit in the supplier's store: each store numbers its units differently. */
  UnitName: string
  BarCode: string
}

/** The lines of a document in the supplier's own store, without the supplier's costs. */
const findDocumentLinesInSupplierStore = (
  { db }: Call,
  table: string,
  amounts: string,
  { StoreID, OrderID }: Pick<ReserveOrder, 'StoreID' | 'OrderID'>,
) => db.all<SupplierLine>(`
  select OrderProductID, line.ProductID, line.ProductName, line.ProductPic, line.Spec, line.Price, ${amounts}, line.Desc,
    coalesce(UnitName, '') as UnitName, coalesce(product.BarCode, '') as BarCode
  from ${table} as line left join product using (StoreID, ProductID)
    left join unit on unit.StoreID = line.StoreID and unit.UnitID = line.UnitID
  where line.StoreID = ? and OrderID = ? order by OrderProductID`, StoreID, OrderID).filter(({ Amount }) => Amount > 0)

/** The products of a delivery that weren't returned. Its amount is shared out among them. */
const findUnreturnedLines = (call: Call, StoreID: number, { OrderID, TotalPriceFinal }: Delivery) => {
  const returned = call.db.all<SupplierLine>(`
    select line.ProductID, Spec, Price, Amount from ${salesReturn.orders} join ${salesReturn.lines} as line using (StoreID, OrderID)
    where StoreID = ? and SalesOrderID = ? and SalesOrderID > 0`, StoreID, OrderID)
  const sold = findDocumentLinesInSupplierStore(call, sale.lines, 'line.Amount, TotalPrice, TotalPriceFinal', { StoreID, OrderID })
    .map(line => ({ ...line, Sold: line.Amount }))
  const unreturned = remainingLines(sold, returned)
  const shares = shareOut(TotalPriceFinal, unreturned.map(line => line.TotalPriceFinal * line.Amount / line.Sold))
  return unreturned.map(({ Sold, ...line }, index): SupplierLine => ({
    ...line,
    TotalPrice: cents(line.TotalPrice * line.Amount / Sold),
    TotalPriceFinal: shares[index] ?? 0,
  }))
}

const discountRateOf = (lines: readonly SupplierLine[]) => {
  const [before = 0, after = 0] = (['TotalPrice', 'TotalPriceFinal'] as const).map(sum => sumOf(lines, line => line[sum]))
  return before ? round(after / before, 3) : 1
}

/**
 * A purchase has a single discount rate, of 100% at most. If the deliveries don't fit this, their lines get the prices that
 * were really paid, so that each product can be returned at its own price.
 */
const unifyDiscountRates = (deliveries: readonly SupplierLine[][]): SupplierLine[] => {
  const lines = deliveries.flat()
  const rates = new Set(deliveries.map(discountRateOf))
  if (rates.size === 1 && Math.max(...rates) <= 1) return lines
  return lines.map(line => ({ ...line, Price: round(line.TotalPriceFinal / line.Amount, 4), TotalPrice: line.TotalPriceFinal }))
}

/**
 * A reservation as this store can copy it into a purchase. Before the first delivery that is the whole order, later only
 * what was delivered. The date is that of the last delivery, but never in the future.
 */
const requireSupplierReservation = (call: Call, OrderID: number, SellerID: number, shownVersion = 0) => {
  const { deliveries, ...order } = findReservationsWithoutPurchase(call).find(each => each.OrderID === OrderID && each.StoreID === SellerID)
    ?? refuse('订单不存在，或已转为采购单')
  checkVersionIsCurrent(call, order, shownVersion)
  const lines = deliveries.length
    ? unifyDiscountRates(deliveries.map(delivery => findUnreturnedLines(call, SellerID, delivery)))
    : findDocumentLinesInSupplierStore(
        call,
        'reserveorderproduct',
        `round(line.Amount - SendedAmount, 4) as Amount, ${undeliveredTotalSql} as TotalPrice, ${undeliveredTotalSql} as TotalPriceFinal`,
        order,
      )
  const now = stamp(call.now)
  const last = deliveries.map(({ OrderDate }) => OrderDate).sort().at(-1) ?? now
  return {
    order: {
      ...order,
      TotalPrice: cents(sumOf(lines, line => line.TotalPrice)),
      EarnestMoney: order.Pay,
      OrderDate: last < now ? last : now,
      // Employees may copy an order into a purchase, or delete it, until three days after this day.
      DeliveryDate: deliveryDay(order),
    },
    lines, deliveries, isWaiting: order.Delivered !== null && !deliveries.length,
  }
}

interface MatchingProduct extends BlockingGoods {
  /** How a product matches the supplier's: 1 = copied from it, 2 = same bar code, 3 = same name. */
  Fit: number
}

/** The products are sorted by `Fit`, so the first one has the best. */
const findBestMatches = (goods: readonly MatchingProduct[]) => goods.filter(({ Fit }) => Fit === goods[0]?.Fit)

/**
 * The id of this store's product for a line of the supplier: first one that was copied from the supplier's product, then one
 * with its bar code, then one with its name. Unit and size have to match too. A copy that lists several sizes stands for
 * each of them, unless another product has exactly this size.
 */
const requireOwnProductID = ({ db, StoreID }: Call, { ProductID, ProductName, BarCode, Spec, UnitName }: SupplierLine) => {
  const similarProducts = db.all<MatchingProduct>(`
    select ProductID, ProductName, Spec, coalesce(UnitName, '') as UnitName,
      case when CopiedFrom = ?2 then 1 when ${hasBarCodeSql('?3')} then 2 when ProductName = ?4 then 3 end as Fit
    from product left join unit using (StoreID, UnitID)
    where StoreID = ?1 and Fit is not null order by Fit`, StoreID, ProductID, BarCode, ProductName)
  const withSameUnit = similarProducts.filter(goods => goods.UnitName === UnitName)
  const withSameSpec = withSameUnit.filter(goods => !Spec || !goods.Spec || goods.Spec === Spec)
  const copies = withSameUnit.filter(({ Fit }) => Fit === 1)
  const found = findBestMatches(!copies.length ? withSameSpec : [
    withSameUnit.filter(goods => Spec && goods.Spec === Spec),
    withSameSpec.filter(goods => copies.includes(goods)),
    copies,
  ].find(matches => matches.length) ?? [])
  const [match, otherMatch] = found
  if (match && !otherMatch) return match.ProductID
  const named = [ProductName, Spec || '-', UnitName || '-']
  if (match) throw new Refusal({ ...refusal('本店有多个货品符合“{}”（规格：{}，单位：{}），请先修改', -1, ...named), Goods: found })
  if (!similarProducts.length) refuse('本店还没有货品“{}”（规格：{}，单位：{}），请先新建', -1, ...named)
  const closest = findBestMatches(similarProducts)
  // Another product, such as another size, may have the same name, so the refusal suggests adding this one.
  if (closest.every(({ Fit }) => Fit === 3)) {
    throw new Refusal({ ...refusal('本店同名货品与“{}”（规格：{}，单位：{}）的规格或单位不同，不是同一种货品请新增，是同一种请先修改本店货品', -1, ...named), Goods: closest })
  }
  throw new Refusal({ ...refusal('本店货品与“{}”（规格：{}，单位：{}）的规格或单位不同，请先修改，不是同一种货品请以此名称复制添加', -1, ...named), Goods: closest })
}

/** Creates a purchase from products that have arrived. What the supplier has received for them counts as paid. */
const createPurchaseFromReservation = (
  call: Call,
  { order, lines, deliveries, isWaiting }: ReturnType<typeof requireSupplierReservation>,
) => {
  const { db, StoreID, UserID, now } = call
  if (isWaiting) refuse('供应商还没有发货，发货后才能入库')
  const { SupplierName, SupplierID, OrderDate, TotalPrice, TotalPriceFinal, Pay, Desc } = order
  const { SettleAccountID } = db.get<{ SettleAccountID: number }>(
    'select SettleAccountID from settleaccount where StoreID = ? order by IsDefault desc',
    StoreID,
  ) ?? refuse('请先添加结算账户')
  // Always take a new number, even if the form was sent before: the purchase of the first try stays, and this one has what
  // was delivered since.
  const OrderID = assignNumber(call, purchase.Kind)
  call.submission?.createdRecords.push({ table: 'posting', key: { StoreID, Kind: purchase.Kind, OrderID } })
  savePurchase(call, OrderID, {
    PurchaseOrder: {
      OrderID, Version: 0, SupplierID, SupplierName, OrderDate: dayWithCurrentTime(OrderDate, now),
      WarehouseID: 0, SettleAccountID, OperatorID: UserID,
      TotalPrice, TotalPriceFinal, Pay,
      Desc, ExpressID: '', PurchaseOrderImg: '', PurchaseExpressFeeID: 0, IsArrival: 1,
    },
    PurchaseOrderProducts: lines.map(line => {
      const { ProductName, ProductPic, Spec, Amount, Price, TotalPrice, TotalPriceFinal, Desc } = line
      return {
        OrderProductID: 0, ProductID: requireOwnProductID(call, line), ProductName, ProductPic, BarCode: '', UnitID: 0, Spec,
        Amount, Price, TotalPrice, TotalPriceFinal, Desc,
      }
    }),
    RequestID: '',
  }, order.SalesOtherIncome)
  const purchaseReference = { CustomerPurchaseID: OrderID, PurchaseStoreID: StoreID }
  for (const sold of deliveries) {
    db.update(sale.orders, purchaseReference, { StoreID: order.StoreID, OrderID: sold.OrderID })
    db.run(`
      update ${salesReturn.orders} set CustomerPurchaseID = ?, PurchaseStoreID = ?
      where StoreID = ? and SalesOrderID = ? and SalesOrderID > 0`, OrderID, StoreID, order.StoreID, sold.OrderID)
  }
  if (!deliveries.length) {
    db.update('reserveorder', { PurchaseOrderID: OrderID, PurchaseStoreID: StoreID }, { StoreID: order.StoreID, OrderID: order.OrderID })
  }
  return OrderID
}

export const supplierReservationRoutes = [
  get('/sales/reserveorder/:order/:store', call => {
    const { order, lines } = requireSupplierReservation(call, Number(call.params.order), Number(call.params.store))
    return done({ ReserveOrder: order, ReserveOrderProducts: lines })
  }, { right: Right.seePurchases }),

  post('/salesreserveordertopurchaseorder', z.object({
    ReserveOrder: z.object({ OrderID: int, StoreID: int, Version: int }),
  }), (call, { ReserveOrder: { OrderID, StoreID, Version } }) => {
    const reservation = requireSupplierReservation(call, OrderID, StoreID, Version)
    return created(createPurchaseFromReservation(call, reservation))
  }, { right: Right.editPurchases }),

  /** Deletes an order in the supplier's own store, unless something was delivered or a deposit was paid. */
  del('/sales/reserveorder/:order/:store', call => {
    const { OrderID, StoreID, EarnestMoney, Status } = requireSupplierReservation(
      call, Number(call.params.order), Number(call.params.store),
    ).order
    if (Status) refuse('该订单已发货，不能删除')
    if (EarnestMoney) refuse('该订单已付订金，请联系供应商取消')
    removeReservation({ db: call.db, StoreID }, OrderID)
    return done()
  }, { right: Right.editPurchases }),
]
