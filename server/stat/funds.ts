import { z } from 'zod'
import type { DocumentTypeCode } from '#model/document.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import type { ExpenseStat, FundStatRow, IncomeStat } from '#model/stat.ts'
import { sumOf } from '#server/data/amounts.ts'
import { toFundRow, fundColumnsSql, latestFirstSql, moneyMovementsSql, type StoredFund } from '#server/finance/flows.ts'
import { toAmount } from '#server/ledger/movements.ts'
import { done } from '#server/requests/replies.ts'
import { paging, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { selectAll, pageReply, selectTotals, type Condition } from '#server/requests/listQuery.ts'
import { dayNumberSql, listReplyWithSum, parseStoreAndPeriod, moneySumSql, sumByDay } from '#server/stat/netSales.ts'

/**
 * Describes the reports on income or on expenses. Both count money that really entered or left an account, on the day it
 * moved. Type 1 is for products, 2 for debts and 0 for money without a kind. All other types are ids of the store's own
 * kinds of income or expense.
 */
interface IncomeOrExpense {
  /** The table with the store's own kinds of income or expense, and its columns. */
  items: string
  itemID: string
  itemName: string
  fixedNames: Readonly<Record<number, string>>
  /** Kinds of document that move money for products (`goods`) and for debts (`debts`). */
  goods: string
  debts: string
  sign: '' | '-'
}

/** Deposits and card recharges count with the receipts. Sales that are paid with them later bring no new money. */
const income: IncomeOrExpense = {
  items: 'incometype', itemID: 'IncomeTypeID', itemName: 'IncomeTypeName', fixedNames: { 0: '其他收入', 1: '销售', 2: '收款' },
  goods: `'XSD', 'XTD'`, debts: `'SKD', 'XSDD', 'CZD'`, sign: '',
}
const expense: IncomeOrExpense = {
  items: 'expendituretype', itemID: 'ExpenditureTypeID', itemName: 'ExpenditureTypeName', fixedNames: { 0: '费用', 1: '采购', 2: '付款' },
  goods: `'JHD', 'JTD'`, debts: `'FKD'`, sign: '-',
}

/**
 * Kinds of document that are income. All others are expenses, so that income less expenses is how much trading changed the
 * balances of the accounts. Only manually entered balances (`QC`) and transfers between accounts (`ZZ`) are neither.
 */
const incomes = `${income.goods}, ${income.debts}, 'SRD'`
const incomeOrExpenseConditionSql = (side: IncomeOrExpense) => `movement.StoreID = ?1 and movement.OrderDate between ?2 and ?3 and Account = 'account'
  and ${side === income ? `Kind in (${incomes})` : `Kind not in (${incomes}, 'QC', 'ZZ')`}`

const movementTypeSql = ({ goods, debts }: IncomeOrExpense, otherTypesSql: string) =>
  `case when Kind in (${goods}) then 1 when Kind in (${debts}) then 2 else ${otherTypesSql} end`

const sumByTypeAndDay = (call: Call, side: IncomeOrExpense) => {
  const { db, StoreID, params } = call
  // The store's own kind of income or expense. SQLite reads it only for documents that don't belong to type 1 or 2.
  const ownTypeSql = `coalesce((select TypeID from posting
    where posting.StoreID = ?1 and posting.Kind = movement.Kind and posting.OrderID = movement.OrderID), 0)`
  // `total` can also be read if it is too large for a whole number.
  const days = db.all<{ Type: number, Date: number, Units: number }>(`
    select ${movementTypeSql(side, ownTypeSql)} as Type, ${dayNumberSql} as Date, ${side.sign}total(Units) as Units
    from movement where ${incomeOrExpenseConditionSql(side)} group by 1, 2`,
  ...parseStoreAndPeriod(call, params.start, params.end))
  const items = new Map(db.all<{ ID: number, Name: string }>(
    `select ${side.itemID} as ID, ${side.itemName} as Name from ${side.items} where StoreID = ?`,
    StoreID,
  ).map(({ ID, Name }) => [ID, Name]))
  const kinds = [...Map.groupBy(days, ({ Type }) => Type)].sort(([one], [other]) => one - other)
  return {
    kinds: kinds.map(([Type, rows]) => ({
      Type,
      Name: side.fixedNames[Type] ?? items.get(Type) ?? '',
      TotalPrice: cents(toAmount(sumOf(rows, ({ Units }) => Units))),
    })),
    Trend: sumByDay(days.map(({ Date, Units }) => ({ Date, Price: toAmount(Units) }))),
  }
}

const documentsOfTypeQuery = (call: Call, side: IncomeOrExpense, Type: number, start: string | undefined, end: string | undefined) => ({
  from: moneyMovementsSql, where: [[incomeOrExpenseConditionSql(side)], [`${movementTypeSql(side, 'TypeID')} = ?4`, Type]] satisfies Condition[],
  order: latestFirstSql, columns: fundColumnsSql(`${side.sign}Units / 10000.0`), values: parseStoreAndPeriod(call, start, end),
})

const createIncomeDetailsRoute = (path: string, findType: (call: Call) => number) =>
  post(path, z.object({ ...paging, StartDate: text, EndDate: text }), (call, asked) => {
    const source = documentsOfTypeQuery(call, income, findType(call), asked.StartDate, asked.EndDate)
    const { Data, ...page } = pageReply<StoredFund>(call, source, asked)
    return {
      ...page, ...selectTotals<{ Sum: number }>(call, { ...source, columns: `${moneySumSql('Units / 10000.0')} as Sum` }),
      Data: Data.map((row): FundStatRow => ({ ...toFundRow(call, row), CustomerName: row.CounterpartyName })),
    }
  }, { right: Right.incomeAnalysis })

/** Money that a supplier paid back is marked as `returnsupplier`. Its row shows a positive amount, but it lowers the total. */
const createExpenseDetailsRoute = (path: string, findType: (call: Call) => number) => get(path, call => {
  const rows = selectAll<StoredFund>(call, documentsOfTypeQuery(call, expense, findType(call), call.params.start, call.params.end))
  const isReturn = ({ Kind }: { Kind: DocumentTypeCode }) => Kind === 'JTD'
  return {
    ...listReplyWithSum(rows, ({ Pay }) => Pay),
    Data: rows.map((row): FundStatRow => ({
      ...toFundRow(call, row),
      SupplierName: row.CounterpartyName,
      Pay: isReturn(row) ? -row.Pay : row.Pay,
      TypeName: isReturn(row) ? 'returnsupplier' : '',
    })),
  }
}, { right: Right.expenseAnalysis })

export const fundReports = [
  get('/stat/incomemonth/:start/:end', call => {
    const { kinds, Trend } = sumByTypeAndDay(call, income)
    return {
      ...done(kinds.map(({ Type, Name, TotalPrice }): IncomeStat => ({ IncomeTypeID: Type, IncomeTypeName: Name, TotalPrice }))),
      Trend,
    }
  }, { right: Right.incomeAnalysis }),
  createIncomeDetailsRoute('/stat/sales/incomedetail', () => 1),
  createIncomeDetailsRoute('/stat/payables/detail', () => 2),
  createIncomeDetailsRoute('/stat/other/incomedetail/:type', ({ params }) => Number(params.type)),

  get('/stat/expenditure/:start/:end', call => {
    const { kinds, Trend } = sumByTypeAndDay(call, expense)
    return {
      ...done(kinds.map(({ Type, Name, TotalPrice }): ExpenseStat => ({ ExpenditureTypeID: Type, ExpenditureTypeName: Name, TotalPrice }))),
      Trend,
    }
  }, { right: Right.expenseAnalysis }),
  createExpenseDetailsRoute('/stat/purchase/detail/:start/:end', () => 1),
  createExpenseDetailsRoute('/stat/payment/detail/:start/:end', () => 2),
  createExpenseDetailsRoute('/stat/other/expendituredetail/:start/:end/:type', ({ params }) => Number(params.type)),
]
