import { IconChartPie, IconClipboardList, IconFileAnalytics, IconMessages, IconPackageExport, IconTag } from '@tabler/icons-vue'
import type { Customer } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { mayOrNotify } from '#src/app/formSubmit.ts'
import { openForResult } from '#src/app/pageResults.ts'
import { translateTxt } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { errorText } from '#src/datas/http.ts'
import { httpStat } from '#src/datas/stat.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { navigateTo, redirectTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { calculateDate, formatSpecial, getAssignYear } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'

/** Shows this year's profit from sales to the customer. */
const openProfit = async ({ CustomerID, Name }: Customer) => {
  const { startDate = '', endDate = '' } = getAssignYear(Number(calculateDate().slice(0, 4))) ?? {}
  const reply = await httpStat.getProfitCustomerDetail(formatSpecial(startDate), formatSpecial(endDate))
  if (reply.ret !== 200) return showToast(translateTxt(errorText(reply)))
  const own = reply.Data?.findLast(row => row.CustomerID === CustomerID)
  storage.set('currentItem', own ?? { CustomerID, CustomerName: Name, TotalPrice: 0, Profit: 0, Cost: 0 })
  redirectTo(pageUrl('/pages/report/pages/report/profitStat/profitStatInfo/profitStatInfo', { num: 1, startDate, endDate }))
}

/** The links to other pages about the customer. `leaves` means that the page replaces the customer's record. */
export const createCustomerLinks = (customer: Customer) => {
  const { CustomerID, Name, OperatorID } = customer
  const links = [
    {
      name: txt('销售单'), icon: IconPackageExport, leaves: true,
      open: () => mayOrNotify(Right.seeSales) && redirectTo(pageUrl('/pages/detail/detail', { saleCustomer: Name })),
    },
    {
      name: txt('订单'), icon: IconClipboardList, leaves: true,
      open: () => mayOrNotify(Right.seeReservations) && redirectTo(pageUrl('/pages/index/orderList/orderList', { searchTxt: Name })),
    },
    {
      name: txt('利润统计'), icon: IconChartPie, leaves: true,
      open: () => openProfit(customer),
    },
    {
      name: txt('跟进记录'), icon: IconMessages, leaves: false,
      open: () => navigateTo(pageUrl('/pages/personal/pages/personal/followCustomer/followRecord', { id: CustomerID, name: Name })),
    },
    {
      name: txt('货品报价'), icon: IconTag, leaves: false,
      open: () => navigateTo(pageUrl(
        '/pages/personal/pages/personal/quotation/customerQuotation/customerQuotation',
        { id: CustomerID, name: Name },
      )),
    },
  ]
  const statement = {
    name: txt('对账单'), icon: IconFileAnalytics, leaves: false,
    open: () => openForResult('guestInfo', pageUrl('/pages/index/guest/crud/checkAccount', { CustomerID, CustomerName: Name }), customer),
  }
  return may() || storage.get('loginInfo')?.UserID === OperatorID ? [...links, statement] : links
}
