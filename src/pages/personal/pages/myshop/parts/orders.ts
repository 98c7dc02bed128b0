import type { ShopOrderInfo, ShopOrderStatus } from '#model/mall.ts'
import { asWritten, txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The selected order, for the pages that show or ship it. */
    shoppingOrderItem: ShopOrderInfo
  }
}

export const shopOrderTabs: { value: ShopOrderStatus, text: string }[] = txt([
  { value: 1, text: '待发货' },
  { value: 0, text: '待付款' },
  { value: 2, text: '待收货' },
])

/** The text that the user copies to send an order to a courier. */
export const deliveryText = ({
  ShopOrder: { ReceivesAddress, ReceiverPhone },
  ShopOrderProductList: lines,
  CustomerName,
}: ShopOrderInfo) => {
  const goods = lines.map(({ ProductName, ProductClassItemName1, ProductClassItemName2 }) =>
    `${ProductName}(${ProductClassItemName1}/${ProductClassItemName2})`)
  const [named, by, to, phone] = asWritten(['货品:', ';客户名:', ';地址:', ';电话:'])
  return `${named}${goods.join()}${by}${CustomerName}${to}${ReceivesAddress}${phone}${ReceiverPhone}`
}
