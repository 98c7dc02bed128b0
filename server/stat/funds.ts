import { z } from 'zod'
import { Right } from '#model/rights.ts'
import type { ExpenseStat, FundStatRow, IncomeStat } from '#model/stat.ts'
import { paging, text } from '#server/fields.ts'
import { done, get, post, type Call } from '#server/http.ts'
import { pageOf, totals, type Condition } from '#server/paged.ts'
import { period, sum } from '#server/stat/sold.ts'

/**
 * Money that really moved, as the accounts have it, on the day on which it did. Reports keep the
 * types 1 for goods and 2 for debts; all others are the store's own items of other incomes and expenses.
 */
const moved = (goods: string, debts: string, other: string, sign: '' | '-') => `(
  select case when Kind in (${goods}) then 1 when Kind in (${debts}) then 2 else TypeID end as Type,
    Kind, OrderID, movement.OrderDate, CounterpartyName, ${sign}Units / 10000.0 as Pay
  from movement join posting using (StoreID, Kind, OrderID)
  where movement.StoreID = ?1 and movement.OrderDate between ?2 and ?3 and Account = 'account' and Kind in (${goods}, ${debts}, ${other})
)`

/** Deposits and recharged cards stand with the receipts: goods that are paid with them later bring no money any more. */
const income = moved(`'XSD', 'XTD'`, `'SKD', 'XSDD', 'CZD'`, `'SRD'`, '')
const expense = moved(`'JHD', 'JTD'`, `'FKD'`, `'ZCD'`, '-')

const newestFirst = 'order by OrderDate desc, OrderID desc'

const incomeDetails = (path: string, typeOf: (call: Call) => number) =>
  post(path, z.object({ ...paging, StartDate: text, EndDate: text }), (call, asked) => {
    const source = { from: income, values: period(call, asked.StartDate, asked.EndDate), where: [['Type = ?', typeOf(call)]] satisfies Condition[] }
    const page = pageOf<FundStatRow>(call, { ...source, columns: 'OrderID, OrderDate, Pay, CounterpartyName as CustomerName' }, asked)
    return { ...page, ...totals<{ Sum: number }>(call, { ...source, columns: `${sum('Pay')} as Sum` }) }
  }, { right: Right.incomeAnalysis })

/** Money that a supplier gave back is told by its name and counts against the others. */
const expenseDetails = (path: string, typeOf: (call: Call) => number) => get(path, call => done(call.db.all<FundStatRow>(`
  select OrderID, OrderDate, abs(Pay) as Pay, iif(Kind = 'JTD', 'returnsupplier', '') as TypeName, CounterpartyName as SupplierName
  from ${expense} where Type = ?4 ${newestFirst}`, ...period(call, call.params.start, call.params.end), typeOf(call))), { right: Right.expenseAnalysis })

export const fundReports = [
  get('/stat/incomemonth/:start/:end', call => done(call.db.all<IncomeStat>(`
    select Type as IncomeTypeID, ${sum('Pay')} as TotalPrice,
      case Type when 1 then '销售收入' when 2 then '收款' else coalesce(IncomeTypeName, '其他收入') end as IncomeTypeName
    from ${income} left join incometype on IncomeTypeID = Type group by Type order by Type`,
  ...period(call, call.params.start, call.params.end))), { right: Right.incomeAnalysis }),
  incomeDetails('/stat/sales/incomedetail', () => 1),
  incomeDetails('/stat/payables/detail', () => 2),
  incomeDetails('/stat/other/incomedetail/:type', ({ params }) => Number(params.type)),

  get('/stat/expenditure/:start/:end', call => done(call.db.all<ExpenseStat>(`
    select Type as ExpenditureTypeID, ${sum('Pay')} as TotalPrice,
      case Type when 1 then '采购支出' when 2 then '供应商付款' else coalesce(ExpenditureTypeName, '其他支出') end as ExpenditureTypeName
    from ${expense} left join expendituretype on ExpenditureTypeID = Type group by Type order by Type`,
  ...period(call, call.params.start, call.params.end))), { right: Right.expenseAnalysis }),
  expenseDetails('/stat/purchase/detail/:start/:end', () => 1),
  expenseDetails('/stat/payment/detail/:start/:end', () => 2),
  expenseDetails('/stat/other/expendituredetail/:start/:end/:type', ({ params }) => Number(params.type)),
]
