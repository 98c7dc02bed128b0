import { z } from 'zod'
import type { CustomerStatement, StatementItem } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { requireCustomer } from '#server/parties/customers.ts'
import { forbid, may } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { int, limitAndOffset, dateTime, paging, dateRange } from '#server/requests/fields.ts'
import { post } from '#server/requests/http.ts'

/** The documents of a statement: what was sold, came back and was received. */
const documents = `
  select 1 as TypeID, 'XSD' as Kind, '销售单' as OrderTypeName, OrderID, OrderDate,
    TotalPriceFinal + SalesOtherIncome - ExpendTakenOff as Price, 1 as Sign
  from salesorder where StoreID = ?1 and CustomerID = ?2 and OrderDate between ?3 and ?4
  union all
  select 2, 'XTD', '销售退货单', OrderID, OrderDate, TotalPriceFinal, -1
  from salesreturnorder where StoreID = ?1 and CustomerID = ?2 and OrderDate between ?3 and ?4
  union all
  select 3, 'SKD', '收款单', OrderID, OrderDate, Pay, 0
  from collectionorder where StoreID = ?1 and CustomerID = ?2 and OrderDate between ?3 and ?4`

const newestFirst = 'order by OrderDate desc, TypeID, OrderID desc'

/** What was collected with a document: whatever it added without becoming a debt. Given back with a return, it is below zero. */
const collected = `
  round(Price * Sign - (
    select total(Units) / 10000 from movement
    where StoreID = ?1 and movement.Kind = document.Kind and movement.OrderID = document.OrderID and +Account = 'customer' and ItemID = ?2
  ), 2)`

/** What the customer owed before the period and at its end. Opening balances were there from the start, whenever they were typed. */
const debts = `
  select total(Units) filter (where OrderDate < ?3 or Kind = 'QC') / 10000 as StartAmount,
    total(Units) filter (where OrderDate <= ?4 or Kind = 'QC') / 10000 as EndAmount
  from movement where StoreID = ?1 and Account = 'customer' and ItemID = ?2`

export const statementRoutes = [
  /** What a customer owed, what was added and what was collected. The balances are the ledger's own, and the figures add up to them. */
  post('/customer/checkorder/statisandlist', z.object({ ...paging, CustomerID: int, Start: dateTime, End: dateTime }), (call, asked) => {
    const { db, StoreID, UserID } = call
    if (requireCustomer(call, asked.CustomerID).OperatorID !== UserID && !may(call)) forbid()
    const { from, to } = dateRange(asked.Start, asked.End)
    const { limit, offset } = limitAndOffset(asked)
    const values = [StoreID, asked.CustomerID, from, to]
    const { StartAmount = 0, EndAmount = 0 } = db.get<Pick<CustomerStatement, 'StartAmount' | 'EndAmount'>>(debts, ...values) ?? {}
    const ReFundAmount = cents(db.get<{ Added: number }>(`select total(Price * Sign) as Added from (${documents})`, ...values)?.Added ?? 0)
    const items = db.all<StatementItem>(`
      select TypeID, OrderTypeName, OrderID, round(Price, 2) as Price, ${collected} as Collected, instant(OrderDate) as Created
      from (${documents} ${newestFirst} limit ?5 offset ?6) as document ${newestFirst}`, ...values, limit, offset)
    const Amount = db.get<{ Rows: number }>(`select count(*) as Rows from (${documents})`, ...values)?.Rows ?? 0
    return {
      ...done<CustomerStatement>({
        StartAmount, EndAmount, ReFundAmount, IncomeAmount: cents(StartAmount + ReFundAmount - EndAmount), items,
      }),
      Amount,
    }
  }, { right: Right.seeCustomers }),
]
