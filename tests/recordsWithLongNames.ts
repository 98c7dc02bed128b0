/*
 * Fills a given store through the API with customers, goods and documents of several kinds.
 * Products come first, then `createDocument` derives the sums and lines of the documents from
 * them, so that totals match quantities and prices. Callers get the goods and the customer IDs
 * back.
 */
import { formatTime } from '#src/utils/dates.ts'
import type { createTestStore } from './store.ts'

/** Fills a store with long names and amounts in millions, to test whether pages have room for them. */
export const addRecordsWithLongNames = async ({ callApi, addGoods, addEmployee, owner }: ReturnType<typeof createTestStore>) => {
  const OrderDate = formatTime()
  const price = 12_160_000
  // The long name comes first and the short one second. The big sale of tea below uses the first.
  const customers = [
    await callApi<number>('POST', '/customer', {
      Name: 'Cửa hàng tạp hóa Đặng Thị Hồng Nhung chi nhánh 1', Contact: 'Nguyễn Thị Thanh Huyền', Mobile: '13912345678',
      Address: '12 Nguyễn Văn Linh', MemberLevel: 2, CardBalance: 20_500_000,
    }),
    await callApi<number>('POST', '/customer', { Name: 'Bob' }),
  ]
  const SupplierID = await callApi<number>('POST', '/supplier', {
    SupplierName: 'Nhà phân phối nước giải khát Hoàng Anh', Contact: 'Trần Văn Đức', Mobile: '13812345678',
  })
  const cooler = await addGoods({
    ProductName: 'Máy lạnh treo tường biến tần 1,5 HP', ProductNumber: 'ML-150',
    RetailPrice: price, WholesalePrice: price - 500_000, PurchaseCost: 9_870_000, Amount: 1200,
  })
  const tea = await addGoods({ ProductName: 'Tea', RetailPrice: 48_000, WholesalePrice: 45_000, PurchaseCost: 30_000, Amount: 1_000_000 })
  // Calculates with the retail price, even for purchases. Seven coolers make 7 × 12,160,000 =
  // 85,120,000. The sums are used twice, for the document and for its single line.
  const createDocument = (goods: typeof tea, Amount: number) => {
    const sum = Amount * Number(goods.RetailPrice)
    const sums = { TotalPrice: sum, TotalPriceFinal: sum }
    return { sums, lines: [{ ProductID: goods.ProductID, Amount, Price: goods.RetailPrice, ...sums }] }
  }
  // Three operators and two customers make six sales. Each operator sells one cooler less than the
  // one before (7, 6, 5), so their totals differ. A payment of 1,500,000 leaves most of each sale
  // unpaid.
  for (const [index, OperatorID] of [owner.userId, addEmployee('Nguyễn Văn Thành', 2), addEmployee('Phạm Thị Phương Thảo', 2)].entries()) {
    for (const CustomerID of customers) {
      const { sums, lines } = createDocument(cooler, 7 - index)
      await callApi('POST', '/salesorderinfo', {
        SalesOrder: { CustomerID, OperatorID, OrderDate, ...sums, Pay: 1_500_000, SettleAccountID: 1 },
        SaleOrderProducts: lines,
      })
    }
  }
  // This sale is paid in full: 1200 × 48,000 = 57,600,000.
  const sale = createDocument(tea, 1200)
  await callApi('POST', '/salesorderinfo', {
    SalesOrder: {
      CustomerID: customers[0], OperatorID: owner.userId, OrderDate,
      ...sale.sums, Pay: sale.sums.TotalPrice, SettleAccountID: 1,
    },
    SaleOrderProducts: sale.lines,
  })
  // Nothing is paid here, so the whole 97,280,000 is owed to the supplier.
  const purchase = createDocument(cooler, 8)
  await callApi('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID, OrderDate, ...purchase.sums, Pay: 0, SettleAccountID: 1 },
    PurchaseOrderProducts: purchase.lines,
  })
  // Each reservation comes to 48,640,000, with a deposit of 17,210,000.
  const reservation = createDocument(cooler, 4)
  for (const CustomerID of customers) {
    await callApi('POST', '/sales/reserveorder', {
      ReserveOrder: {
        CustomerID, OperatorID: owner.userId, OrderDate, DeliveryDate: OrderDate,
        ...reservation.sums, EarnestMoney: 17_210_000, SettleAccountID: 1,
      },
      ReserveOrderProducts: reservation.lines,
    })
  }
  // Takes the first ten characters, which are the date without the time.
  await callApi('POST', '/scraporder', { ProductID: cooler.ProductID, ScrapCount: 3, ScrapTypeID: 1, OptionalDate: OrderDate.slice(0, 10) })
  return { tea, cooler, customers }
}
