import type { ShopOrderStatus } from '#model/mall.ts'
import { sumOf } from '#server/data/amounts.ts'
import type { Db } from '#server/data/db.ts'
import { unixSeconds, stamp } from '#server/requests/fields.ts'
import { demoGoods } from '#server/seed/demoData.ts'

interface MallOrder {
  status: ShopOrderStatus
  hoursAgo: number
  name: string
  phone: string
  address: string
  goods: Record<string, number>
}

const orders: MallOrder[] = [
  { status: 2, hoursAgo: 52, name: '沈佳怡', phone: '13704513415', address: '幸福里小区3栋2单元902', goods: { 五常稻花香米: 1, 鲜味生抽: 2 } },
  { status: 2, hoursAgo: 30, name: '吴晓燕', phone: '13704513096', address: '幸福里小区9栋3单元502', goods: { 鲜鸡蛋: 1 } },
  {
    status: 1, hoursAgo: 20, name: '欧阳明月', phone: '13704513882', address: '滨江新城二期18号楼2单元1703室，放门口快递柜旁边的架子上',
    goods: { 红枣干果: 1, 黑芝麻糊: 1, 牛肉干: 1 },
  },
  { status: 0, hoursAgo: 15, name: '郑海', phone: '13704513560', address: '青年路26号4楼', goods: { 抽纸: 2 } },
  { status: 1, hoursAgo: 12, name: '徐志强', phone: '13704513227', address: '幸福里小区1栋1单元601', goods: { 东北长粒香米: 1 } },
  { status: 1, hoursAgo: 1, name: '吴晓燕', phone: '13704513096', address: '幸福里小区9栋3单元502', goods: { 纯牛奶: 1, 全麦吐司: 1 } },
]

export const addDemoMallOrders = (db: Db, StoreID: number, now: Date) => {
  const at = (hours: number) => new Date(now.getTime() - hours * 3_600_000)
  for (const { status, hoursAgo, name, phone, address, goods } of orders) {
    const lines = Object.entries(goods).map(([ProductName, Amount]) => {
      const { Spec = '', unit = '', retail = 0 } = demoGoods.find(item => item.ProductName === ProductName) ?? {}
      return {
        ProductName, ProductClassItemName1: unit, ProductClassItemName2: Spec,
        Price: retail, Amount, TotalPriceFinal: retail * Amount,
      }
    })
    const TotalPrice = sumOf(lines, line => line.TotalPriceFinal)
    const OrderID = db.insert('shoporder', {
      StoreID, Status: status, CustomerName: name, OrderDate: stamp(at(hoursAgo)),
      Receiver: name, ReceiverPhone: phone, ReceivesAddress: address, TotalPrice, TotalPriceFinal: TotalPrice,
      ...status >= 1 && { PayTime: stamp(at(hoursAgo - 0.1)) },
      ...status === 2 && { SendTime: unixSeconds(at(hoursAgo - 5)), Express: '中通快递', ExpressOrderNum: `7831${phone.slice(1)}`, ExpressPrice: 5 },
    })
    for (const [Place, line] of lines.entries()) db.insert('shoporderproduct', { StoreID, OrderID, Place, ...line })
  }
}
