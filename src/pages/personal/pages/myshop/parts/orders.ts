import type { ShopOrderInfo, ShopOrderStatus } from '#model/mall.ts'
import { asWritten, txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The order that was tapped, on its way to the pages that show and ship it. */
    shoppingOrderItem: ShopOrderInfo
  }
}

export const shopOrderTabs: { value: ShopOrderStatus, text: string }[] = txt([
  { value: 1, text: '待发货' },
  { value: 0, text: '待付款' },
  { value: 2, text: '待收货' },
])

/** What a courier needs to know. */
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
