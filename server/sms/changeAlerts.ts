import type { BalanceChange } from '#server/ledger/ledger.ts'
import { toAmount } from '#server/ledger/movements.ts'
import type { Call } from '#server/requests/http.ts'
import { notifyBySms, SmsKind } from '#server/sms/storeSms.ts'

const sendCardChangeSms = (call: Call, { ItemID, Units, Balance }: BalanceChange) => {
  const member = call.db.get<{ Name: string, Mobile: string }>(
    'select Name, Mobile from customer where CustomerID = ? and StoreID = ?',
    ItemID, call.StoreID,
  )
  if (member) notifyBySms(call, SmsKind.cardChanged, member.Mobile, member.Name, toAmount(Units), toAmount(Balance))
}

/** Sends a message only when a document takes the stock below the minimum, not for each document after it. */
const sendLowStockSms = (call: Call, { ItemID, Units }: BalanceChange) => {
  const { db, StoreID } = call
  const low = db.get<{ ProductName: string, Amount: number }>(`
    select ProductName, sum(Units) / 10000.0 as Amount
    from product join balance on balance.StoreID = product.StoreID and Account = 'stock' and ItemID = ProductID
    where product.StoreID = ? and ProductID = ?
    group by ProductID having Amount < MinStock and Amount - ? >= MinStock`, StoreID, ItemID, toAmount(Units))
  if (!low) return
  const numbers = db.get<Record<string, string>>(
    'select StockWarningMobile01, StockWarningMobile02 from smssetting where StoreID = ?',
    StoreID,
  )
  for (const mobile of Object.values(numbers ?? {})) notifyBySms(call, SmsKind.stockLow, mobile, low.ProductName, low.Amount)
}

/** Tells members about changes of their card balance, and the store about low stock. */
export const sendChangeAlerts = (call: Call, changes: readonly BalanceChange[]) => {
  for (const change of changes) {
    if (change.Account === 'card') sendCardChangeSms(call, change)
    if (change.Account === 'stock' && change.Units < 0) sendLowStockSms(call, change)
  }
}
