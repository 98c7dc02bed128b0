import { z } from 'zod'
import { salesLabels } from '#model/firstNames.ts'
import { folded } from '#model/folding.ts'
import { Right } from '#model/rights.ts'
import type { DebtSalesOrder, SalesLabel, SalesOrderPage } from '#model/sales.ts'
import { holds } from '#server/data/search.ts'
import { versionOf } from '#server/ledger/numbers.ts'
import { balanceOf } from '#server/ledger/opening.ts'
import { everyone } from '#server/requests/access.ts'
import { done } from '#server/requests/answers.ts'
import { ids, int, moment, paging } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'
import { pageByDay, pageOf, within, type Condition } from '#server/requests/paged.ts'
import { due, type SaleRow } from '#server/sales/fields.ts'
import { accountName, billedTo, goodsHistory, orderFilter, orderList, orderQuery } from '#server/trade/orderLists.ts'
import { sale, salesReturn } from '#server/trade/orders.ts'

/** Where the chosen kind of search looks for its text. What other tables know is looked up once, not for each sale. */
const places: Record<number, (text: string, call: Call, stored: readonly string[]) => Condition> = {
  1: (text, call, stored) => billedTo(call, sale.party, text, stored),
  2: text => [holds('Desc'), text],
  3: (text, { StoreID }) =>
    [`CustomerID in (select CustomerID from customer where StoreID = ? and ${holds('Mobile')})`, StoreID, text],
  // As the app writes it, or the number alone.
  4: text => [`ReserveOrderID > 0 and ${holds(`'XSDD' || ReserveOrderID`)}`, text],
  5: (text, { StoreID }) =>
    [`OrderID in (select OrderID from saleorderproduct where StoreID = ? and Desc <> '' and ${holds('Desc')})`, StoreID, text],
  // Most names stand there just as they are typed: these needn't be folded first.
  6: text => [`instr(ProductNames, ?) or ${holds('ProductNames')}`, text, text],
}

/** The labels as people see them: a sale that a receipt settled shows "settled" (2) in place of "owing" (6). */
const shownLabels = `iif(SettledBy > 0, replace(',' || LabelID || ',', ',6,', ',2,'), ',' || LabelID || ',')`

/** Each sale that has labels is compared with each one asked for: only with those that there are. */
const bearing = (labels: readonly number[]): Condition => [
  `LabelID <> '' and exists (select 1 from json_each(?) where instr(${shownLabels}, ',' || value || ','))`,
  JSON.stringify(salesLabels.map(({ ID }) => ID).filter(ID => labels.includes(ID))),
]

/**
 * What a receipt needs to know of a sale.
 * The deposit that a delivery used, and what returns took off the debt, were paid like its money.
 */
const debtColumns = `OrderID, OrderDate, CustomerID, CustomerName, TotalPriceFinal, SalesOtherIncome, ExpendTakenOff,
  CardPay, PointTransPrice, round(${due} - OpenAmount, 2) as Pay`

export const saleLists = [
  post('/saleslabelgetbypage', z.object(paging), ({ StoreID }) =>
    done<SalesLabel[]>(salesLabels.map(label => ({ ...label, StoreID }))), everyone),

  post('/salesorder/statis/list/check', orderQuery.extend({ LabelID: ids, selectTypeID: int }), (call, asked) => {
    const place = places[asked.selectTypeID]
    const where = [
      ...orderFilter(call, sale, { ...asked, Name: place ? '' : asked.Name }, asked.OperatorID),
      place !== undefined && asked.Name !== '' && place(folded(asked.Name), call, asked.StoredNames),
      asked.LabelID.length > 0 && bearing(asked.LabelID),
    ] satisfies (Condition | false)[]
    const columns = `*, SettledBy > 0 as IsRepayment, ${accountName('salesorder')}, ${versionOf('salesorder', sale.Kind)}`
    const { Data: SalesOrders, Sum: TotalPriceFinal, ...page } = pageByDay<SaleRow>(
      call,
      { columns, from: 'salesorder', where },
      'TotalPriceFinal + SalesOtherIncome',
      asked,
    )
    return { ...page, ...done<SalesOrderPage>({ SalesOrders, TotalPriceFinal }) }
  }, { right: sale.read }),

  ...orderList({ path: '/salesreturnorderspagelist', sumPath: '/sales/returnorder/datasum', trade: salesReturn, right: Right.seeSales }),

  goodsHistory('/saleorderproductofdetailspagelist', sale),
  goodsHistory('/salereturnorderproductofdetailspagelist', salesReturn),

  post('/salesorder/list/customerarrearage', z.object({
    ...paging, CustomerID: int, StartDate: moment, EndDate: moment,
  }), (call, asked) => ({
    ...pageOf<DebtSalesOrder>(call, {
      columns: debtColumns,
      from: 'salesorder',
      where: [
        ['StoreID = ? and CustomerID = ? and OpenAmount > 0 and SettledBy = 0', call.StoreID, asked.CustomerID],
        within(asked.StartDate, asked.EndDate),
      ],
    }, asked),
    // What he owes in all: credit may cover some of it.
    Sum: balanceOf(call, 'customer', asked.CustomerID),
  }), { right: [Right.receivePayment, Right.seeSales] }),

  get('/salesorderbyrepaymentorder/:receipt', ({ db, StoreID, params }) => done(db.all<DebtSalesOrder>(
    `select ${debtColumns} from salesorder where StoreID = ? and SettledBy = ? and SettledBy > 0 order by OrderID`,
    StoreID, Number(params.receipt),
  )), { right: [Right.seeSales, Right.receivePayment] }),
]
