import { z } from 'zod'
import { salesLabels } from '#model/defaultNames.ts'
import { foldForSearch } from '#model/textNormalization.ts'
import { Right } from '#model/rights.ts'
import type { DebtSalesOrder, SalesLabel, SalesOrderPage } from '#model/sales.ts'
import { containsSql } from '#server/data/search.ts'
import { versionSql } from '#server/ledger/documentNumbers.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import { everyone } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { ids, int, dateTime, paging } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { pageReplyByDay, pageReply, betweenDates, type Condition } from '#server/requests/listQuery.ts'
import { amountDueSql, type SaleRow } from '#server/sales/fields.ts'
import { accountNameColumnSql, createPartyNameCondition, createGoodsHistoryRoute, createOrderFilter, createOrderListRoutes, orderQuery } from '#server/trade/orderLists.ts'
import { sale, salesReturn } from '#server/trade/orders.ts'

/**
 * The search conditions for the field that the user has chosen (`selectTypeID`). Other tables are searched in a subquery,
 * which runs once and not for each sale.
 */
const searchConditions: Record<number, (text: string, call: Call, stored: readonly string[]) => Condition> = {
  1: (text, call, stored) => createPartyNameCondition(call, sale.party, text, stored),
  2: text => [containsSql('Desc'), text],
  3: (text, { StoreID }) =>
    [`CustomerID in (select CustomerID from customer where StoreID = ? and ${containsSql('Mobile')})`, StoreID, text],
  // The number of a reservation, with or without the letters that the app shows before it.
  4: text => [`ReserveOrderID > 0 and ${containsSql(`'XSDD' || ReserveOrderID`)}`, text],
  5: (text, { StoreID }) =>
    [`OrderID in (select OrderID from saleorderproduct where StoreID = ? and Desc <> '' and ${containsSql('Desc')})`, StoreID, text],
  // `instr` is fast and finds most names as they were entered. Only the others need `containsSql`, which has to normalize each name first.
  6: text => [`instr(ProductNames, ?) or ${containsSql('ProductNames')}`, text, text],
}

/** The labels as the app shows them: once a receipt has settled a sale, "settled" (2) replaces "not fully paid" (6). */
const shownLabels = `iif(SettledBy > 0, replace(',' || LabelID || ',', ',6,', ',2,'), ',' || LabelID || ',')`

/** Ignores unknown labels: each sale is compared with every label in this list, so it must stay short. */
const createSaleLabelCondition = (labels: readonly number[]): Condition => [
  `LabelID <> '' and exists (select 1 from json_each(?) where instr(${shownLabels}, ',' || value || ','))`,
  JSON.stringify(salesLabels.map(({ ID }) => ID).filter(ID => labels.includes(ID))),
]

/**
 * The columns for sales that a receipt can settle or has settled. `Pay` also contains the deposit that a delivery used, and
 * what returns took off the debt.
 */
const debtColumns = `OrderID, OrderDate, CustomerID, CustomerName, TotalPriceFinal, SalesOtherIncome, ExpendTakenOff,
  CardPay, PointTransPrice, round(${amountDueSql} - OpenAmount, 2) as Pay`

export const saleLists = [
  post('/saleslabelgetbypage', z.object(paging), ({ StoreID }) =>
    done<SalesLabel[]>(salesLabels.map(label => ({ ...label, StoreID }))), everyone),

  post('/salesorder/statis/list/check', orderQuery.extend({ LabelID: ids, selectTypeID: int }), (call, asked) => {
    const searchCondition = searchConditions[asked.selectTypeID]
    const where = [
      ...createOrderFilter(call, sale, { ...asked, Name: searchCondition ? '' : asked.Name }, asked.OperatorID),
      searchCondition !== undefined && asked.Name !== '' && searchCondition(foldForSearch(asked.Name), call, asked.StoredNames),
      asked.LabelID.length > 0 && createSaleLabelCondition(asked.LabelID),
    ] satisfies (Condition | false)[]
    const columns = `*, SettledBy > 0 as IsRepayment, ${accountNameColumnSql('salesorder')}, ${versionSql('salesorder', sale.Kind)}`
    const { Data: SalesOrders, Sum: TotalPriceFinal, ...page } = pageReplyByDay<SaleRow>(
      call,
      { columns, from: 'salesorder', where },
      'TotalPriceFinal + SalesOtherIncome',
      asked,
    )
    return { ...page, ...done<SalesOrderPage>({ SalesOrders, TotalPriceFinal }) }
  }, { right: sale.read }),

  ...createOrderListRoutes({ path: '/salesreturnorderspagelist', sumPath: '/sales/returnorder/datasum', trade: salesReturn, right: Right.seeSales }),

  createGoodsHistoryRoute('/saleorderproductofdetailspagelist', sale),
  createGoodsHistoryRoute('/salereturnorderproductofdetailspagelist', salesReturn),

  post('/salesorder/list/customerarrearage', z.object({
    ...paging, CustomerID: int, StartDate: dateTime, EndDate: dateTime,
  }), (call, asked) => ({
    ...pageReply<DebtSalesOrder>(call, {
      columns: debtColumns,
      from: 'salesorder',
      where: [
        ['StoreID = ? and CustomerID = ? and OpenAmount > 0 and SettledBy = 0', call.StoreID, asked.CustomerID],
        betweenDates(asked.StartDate, asked.EndDate),
      ],
    }, asked),
    // The customer's total debt. It is less than the unpaid sales if the customer has credit.
    Sum: balanceOf(call, 'customer', asked.CustomerID),
  }), { right: [Right.receivePayment, Right.seeSales] }),

  get('/salesorderbyrepaymentorder/:receipt', ({ db, StoreID, params }) => done(db.all<DebtSalesOrder>(
    `select ${debtColumns} from salesorder where StoreID = ? and SettledBy = ? and SettledBy > 0 order by OrderID`,
    StoreID, Number(params.receipt),
  )), { right: [Right.seeSales, Right.receivePayment] }),
]
