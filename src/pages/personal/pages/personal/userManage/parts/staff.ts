import type { StoreUser } from '#model/store.ts'
import { mayKeepMobile } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

/** The owner comes first, then the employees. */
export const staffGroups = (staff: readonly StoreUser[]) => txt([{ Role: 1, title: '老板' }, { Role: 2, title: '账号' }] as const)
  .map(({ Role, title }) => ({ title, members: staff.filter(member => member.Role === Role) }))
  .filter(({ members }) => members.length)

const isEmailAddress = (text: string) => /^[\w.-]+@([A-Za-z\d-]+\.)+[A-Za-z\d]{2,6}$/.test(text)

/** An unchanged phone number is accepted, even if it isn't valid. */
export const staffRefusal = (
  { Mobile, UserName, Email }: Pick<StoreUser, 'Mobile' | 'UserName' | 'Email'>,
  stored: Pick<StoreUser, 'Mobile'>,
) => {
  if (!mayKeepMobile(Mobile, stored.Mobile)) return txt('请输入正确的手机号')
  if (!UserName.trim()) return txt('请输入要添加人的姓名')
  if (Email && !isEmailAddress(Email)) return txt('您输入的邮箱格式不正确')
}
