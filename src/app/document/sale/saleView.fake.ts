import { reactive } from 'vue'
import type { ProductPriceRow } from '#model/goods.ts'
import type { SaleOrderProduct, SalesOrder } from '#model/sales.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import type { SaleView } from './saleView.ts'
import { saleFormFromStored } from './savedSale.ts'

const ids = { OrderID: 7, GroupID: 0, StoreID: 1 }

/** A saved sale for tests, as its page holds it. `goods` is the latest data of its products. */
export const createTestSaleView = (
  customer: ChosenCustomer,
  order: Partial<SalesOrder>,
  lines: Partial<SaleOrderProduct>[],
  goods: ProductPriceRow[] = [],
) => {
  const SalesOrder: SalesOrder = {
    ...ids, CustomerID: customer.CustomerID, CustomerName: customer.Name, CustomerAddress: customer.Address,
    Status: 0, Count: 1, OrderDate: '2024-05-03T09:05:07', OrderType: 0, SalesmanID: 0, OperatorID: 1,
    TotalPrice: 100, TotalPriceFinal: 100, Pay: 0, CardPay: 0, PointPay: 0, PointTransPrice: 0, Point: 0, Cost: 1, Profit: 99,
    SettleAccountID: 1, ExpressID: '', Desc: '', Created: '', WarehouseID: 0, ProductNames: '', ...order,
  }
  const SaleOrderProducts = lines.map((line, index): SaleOrderProduct => ({
    ...ids, OrderProductID: 71 + index, ProductID: 1, ProductName: '', ProductPic: '', BarCode: '', Spec: '', UnitID: 1,
    Amount: 1, Price: 100, TotalPrice: 100, TotalPriceFinal: 100, Cost: 1, Profit: 99, TotalAmount: 9, ...line,
  }))
  const stored = { SalesOrder, SaleOrderProducts }
  return reactive<SaleView>({
    isReturn: false,
    stored,
    saleShipment: saleFormFromStored(stored, goods, []),
    customer,
    SettleAccountID: 1,
    relevancePayOrder: [],
  })
}
