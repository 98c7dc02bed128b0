import { accounts } from '#server/accounts/domain.ts'
import { claims } from '#server/claims/domain.ts'
import { finance } from '#server/finance/domain.ts'
import { settleAccounts } from '#server/finance/settleAccounts.ts'
import { goodsChanges } from '#server/goods/changes.ts'
import { goods } from '#server/goods/domain.ts'
import { ledger } from '#server/ledger/domain.ts'
import { mall } from '#server/mall/domain.ts'
import { parties } from '#server/parties/domain.ts'
import { print } from '#server/print/domain.ts'
import { promotions } from '#server/promotions/domain.ts'
import { purchases } from '#server/purchases/domain.ts'
import type { Domain } from '#server/requests/domain.ts'
import { reserve } from '#server/reserve/domain.ts'
import { sales } from '#server/sales/domain.ts'
import { sms } from '#server/sms/domain.ts'
import { stat } from '#server/stat/domain.ts'
import { stockDocuments } from '#server/stock/domain.ts'
import { warehouses } from '#server/stock/warehouses.ts'
import { stores } from '#server/stores/domain.ts'
import { system } from '#server/system/domain.ts'
import { templates } from '#server/templates/domain.ts'
import { trade } from '#server/trade/domain.ts'
import { uploads } from '#server/uploads/domain.ts'

export const domains: Domain[] = [
  accounts,
  stores,
  sms,
  system,
  uploads,
  ledger,
  goods,
  parties,
  settleAccounts,
  warehouses,
  trade,
  sales,
  purchases,
  finance,
  claims,
  reserve,
  mall,
  promotions,
  templates,
  stockDocuments,
  stat,
  print,
  // Must be last, because it has triggers on the tables of the others.
  goodsChanges,
]
