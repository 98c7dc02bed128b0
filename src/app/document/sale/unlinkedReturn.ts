import type { OrderLine } from '#model/document.ts'
import { findExcessWithoutSale } from '#model/returns.ts'
import { Right } from '#model/rights.ts'
import { excessCheckArguments, type Refusal } from '#src/app/document/refusals.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { may } from '#src/app/rights.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { whileSaving } from '#src/runtime/dialogs.ts'

/**
 * Users who may not spend the store's money can refund products without their sale only up to a limit price. The server
 * sends the limits, since it knows all quotes that the customer had.
 */
export const unlinkedRefundRefusal = async (
  form: GoodsForm,
  { CustomerID }: ChosenCustomer,
  savedLines: readonly OrderLine[] = [],
): Promise<Refusal | undefined> => {
  if (form.returnable || form.isUnanswered || !form.items.length || may(Right.otherExpense)) return undefined
  const { Data: terms } = await whileSaving(() =>
    httpSalesOrder.postReturnTerms(CustomerID, [...form.items, ...savedLines].map(({ ProductID }) => ProductID)))
  const text = terms && findExcessWithoutSale(terms, ...excessCheckArguments(form, savedLines))
  return text ? { text } : undefined
}
