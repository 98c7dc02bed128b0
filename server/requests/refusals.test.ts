import { test } from 'vitest'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const { db, addEmployee } = startTestStore()
/** An expense claim from a new employee with this role. Every role may enter claims. */
const claimAs = (RoleID: number) => {
  const { UserID, api } = addEmployee(RoleID)
  return () => api('POST', '/expenses/invoice', { ExpensesInvoiceTypeID: 1, ClerkID: UserID, Price: 30, Status: 2 })
}

test.each<Refusal>([
  ['an expense claim of an employee without a role', claimAs(0), -403, '老板还没有给您分配权限', claimAs(4)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
