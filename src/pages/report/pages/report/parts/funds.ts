/*
 * Puts income and expenses behind one shape: `read` totals a period by type, and `documents` lists
 * the documents behind one of those types. The `id` that `read` returns is what `documents` takes
 * to choose its request. Only `Data` of a reply is converted; its other fields pass through, and
 * missing `Data` stays undefined.
 */
import type { PageQuery, Reply } from '#model/reply.ts'
import type { FundStatRow } from '#model/stat.ts'
import { documentNumber } from '#src/app/document/funds/moneyRows.ts'
import { nameTxt, translateTxt } from '#src/app/language.ts'
import { httpStat } from '#src/datas/stat.ts'
import { txt } from '#src/utils/txt.ts'
import { asSinglePage, type ReportedDocument } from './documentLines.ts'

/** A type of income or expense, with its total. */
export interface FundKind {
  id: number
  name: string
  sum: number
}

/** Money that a supplier refunded reduces the total. */
const signedAmount = ({ TypeName, Pay }: FundStatRow) => TypeName === 'returnsupplier' ? -Pay : Pay

/**
 * Joins type, return flag and number into the key, so that documents which share an `OrderID` but
 * differ in type or return flag stay distinct. Without a counterparty, the type's name serves as
 * the title.
 */
const toReportedDocument = (row: FundStatRow): ReportedDocument => ({
  id: `${row.OrderType}${row.IsReturn}${row.OrderID}`,
  date: row.OrderDate,
  title: row.CounterpartyName ? nameTxt(row.CounterpartyName) : translateTxt(row.OrderTypeName),
  note: `${translateTxt(row.OrderTypeName)} ${documentNumber(row)}`,
  amount: signedAmount(row),
  row,
})

const withReportedDocuments = ({ Data, ...reply }: Reply<FundStatRow[]>): Reply<ReportedDocument[]> =>
  ({ ...reply, Data: Data?.map(toReportedDocument) })

/** How the reports of income and of expenses differ. Type 1 stands for sales or purchases, type 2 for receipts or payments. */
export const funds = {
  income: {
    name: 'incomeAnalyze', amount: txt('收入'), parts: txt('收入构成'), next: '/pages/report/pages/report/incomeAnalyze/incomeInfo',
    read: async (start: string, end: string): Promise<Reply<FundKind[]>> => {
      const { Data, ...reply } = await httpStat.getIncomeMonth(start, end)
      return { ...reply, Data: Data?.map(({ IncomeTypeID: id, IncomeTypeName: name, TotalPrice: sum }) => ({ id, name, sum })) }
    },
    // Spreads the page into the query, so the list arrives in parts. Types 1 and 2 have requests
    // of their own; for any other type the `id` goes along to select it.
    documents: async (id: number, StartDate: string, EndDate: string, page: PageQuery) => {
      const query = { StartDate, EndDate, ...page }
      if (id === 1) return withReportedDocuments(await httpStat.getSalesIncomeDetailByPage(query))
      return withReportedDocuments(
        await (id === 2 ? httpStat.getPayablesDetailByPage(query) : httpStat.getOtherIncomeDetailByPage(query, id)),
      )
    },
  },
  expense: {
    name: 'expenseAnalyze', amount: txt('支出'), parts: txt('支出构成'), next: '/pages/report/pages/report/expenseAnalyze/expenseInfo',
    read: async (start: string, end: string): Promise<Reply<FundKind[]>> => {
      const { Data, ...reply } = await httpStat.getExpenseMonth(start, end)
      return { ...reply, Data: Data?.map(({ ExpenditureTypeID: id, ExpenditureTypeName: name, TotalPrice: sum }) => ({ id, name, sum })) }
    },
    // Takes no page, unlike the income side: these requests cover the whole period at once, and
    // `asSinglePage` adapts their replies to the paged form.
    documents: async (id: number, start: string, end: string) => {
      if (id === 1) return withReportedDocuments(asSinglePage(await httpStat.getPurchaseExpenseDetail(start, end)))
      return withReportedDocuments(
        asSinglePage(await (id === 2 ? httpStat.getPaymentDetail(start, end) : httpStat.getOtherExpenseDetail(start, end, id))),
      )
    },
  },
} as const

export type FundSide = keyof typeof funds
