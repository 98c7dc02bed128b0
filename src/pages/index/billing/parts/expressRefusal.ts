import type { ExpressOrder } from '#model/sales.ts'
import { mayKeepMobile } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

/** Why an express note can't be saved. The `storedMobile` number, from the customer or the saved note, is always accepted. */
export const expressRefusal = (
  { ExpressID, CustomerMobile, ExpressCompanyName }: Pick<ExpressOrder, 'ExpressID' | 'CustomerMobile' | 'ExpressCompanyName'>,
  storedMobile: string,
) => {
  if (!ExpressID.trim()) return txt('请输入快递单号')
  if (!/^[a-z\d]+$/i.test(ExpressID.trim())) return txt('请输入正确的快递单号')
  if (!mayKeepMobile(CustomerMobile, storedMobile)) return txt('请输入正确的客户手机号')
  return ExpressCompanyName.trim() ? undefined : txt('请输入快递公司名称')
}
