import { z } from 'zod'
import type { CustomerStatement, StatementItem } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { requireCustomer } from '#server/parties/customers.ts'
import { forbid, may } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { int, limitAndOffset, dateTime, paging, dateRange } from '#server/requests/fields.ts'
import { post } from '#server/requests/http.ts'

/** The documents of a customer's statement: sales, sales returns and receipts. */
const statementDocumentsSql = `
  select 1 as TypeID, 'XSD' as Kind, '销售单' as OrderTypeName, OrderID, OrderDate,
    TotalPriceFinal + SalesOtherIncome - ExpendTakenOff as Price, 1 as Sign
  from salesorder where StoreID = ?1 and CustomerID = ?2 and OrderDate between ?3 and ?4
  union all
  select 2, 'XTD', '销售退货单', OrderID, OrderDate, TotalPriceFinal, -1
  from salesreturnorder where StoreID = ?1 and CustomerID = ?2 and OrderDate between ?3 and ?4
  union all
  select 3, 'SKD', '收款单', OrderID, OrderDate, Pay, 0
  from collectionorder where StoreID = ?1 and CustomerID = ?2 and OrderDate between ?3 and ?4`

const newestFirstSql = 'order by OrderDate desc, TypeID, OrderID desc'

/**
 * The money that was received with a document: the part of its price that didn't change the customer's debt. It is negative
 * if money was refunded with a return.
 */
const receivedAmountSql = `
  round(Price * Sign - (
    select total(Units) / 10000 from movement
    where StoreID = ?1 and movement.Kind = document.Kind and movement.OrderID = document.OrderID and +Account = 'customer' and ItemID = ?2
  ), 2)`

/**
 * The customer's debt before the period and at its end. Manually entered balances (`QC`) count from the beginning, whenever
 * they were entered.
 */
const balancesSql = `
  select total(Units) filter (where OrderDate < ?3 or Kind = 'QC') / 10000 as StartAmount,
    total(Units) filter (where OrderDate <= ?4 or Kind = 'QC') / 10000 as EndAmount
  from movement where StoreID = ?1 and Account = 'customer' and ItemID = ?2`

export const statementRoutes = [
  /**
   * A customer's statement. The first and the last balance come from the ledger. The received amount is calculated from
   * them, so that the statement always adds up.
   */
  post('/customer/checkorder/statisandlist', z.object({ ...paging, CustomerID: int, Start: dateTime, End: dateTime }), (call, asked) => {
    const { db, StoreID, UserID } = call
    if (requireCustomer(call, asked.CustomerID).OperatorID !== UserID && !may(call)) forbid()
    const { from, to } = dateRange(asked.Start, asked.End)
    const { limit, offset } = limitAndOffset(asked)
    const values = [StoreID, asked.CustomerID, from, to]
    const { StartAmount = 0, EndAmount = 0 } = db.get<Pick<CustomerStatement, 'StartAmount' | 'EndAmount'>>(balancesSql, ...values) ?? {}
    const ReFundAmount = cents(db.get<{ Added: number }>(`select total(Price * Sign) as Added from (${statementDocumentsSql})`, ...values)?.Added ?? 0)
    const items = db.all<StatementItem>(`
      select TypeID, OrderTypeName, OrderID, round(Price, 2) as Price, ${receivedAmountSql} as Collected, instant(OrderDate) as Created
      from (${statementDocumentsSql} ${newestFirstSql} limit ?5 offset ?6) as document ${newestFirstSql}`, ...values, limit, offset)
    const Amount = db.get<{ Rows: number }>(`select count(*) as Rows from (${statementDocumentsSql})`, ...values)?.Rows ?? 0
    return {
      ...done<CustomerStatement>({
        StartAmount, EndAmount, ReFundAmount, IncomeAmount: cents(StartAmount + ReFundAmount - EndAmount), items,
      }),
      Amount,
    }
  }, { right: Right.seeCustomers }),
]
