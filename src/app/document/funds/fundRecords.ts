import type { OtherFundOrder } from '#model/finance.ts'
import type { FundForm } from '#src/app/document/forms.ts'
import { dateToSend, type Choices } from '#src/app/document/records.ts'

const counterpartyFields = ({ otherCompany }: FundForm) => {
  if (!otherCompany) return { Counterparty: 0, CounterpartyID: 0 } as const
  return 'SupplierID' in otherCompany
    ? { Counterparty: 2, CounterpartyID: otherCompany.SupplierID } as const
    : { Counterparty: 1, CounterpartyID: otherCompany.CustomerID } as const
}

/** The fields that other income and other expenses have in common. */
export const otherFundOrder = (form: FundForm, { SettleAccountID, OperatorID }: Choices): OtherFundOrder => ({
  RequestID: form.RequestID,
  Icon: form.currentOption?.Icon ?? '',
  GroupID: 0,
  OrderID: 0,
  StoreID: 0,
  ...counterpartyFields(form),
  SettleAccountID,
  BillPic: form.imgArr.join(';'),
  Pay: form.totalAmount,
  OrderDate: dateToSend(form.at, form.date),
  Desc: form.Remarks,
  OperatorID,
})
