import { Right } from '#model/rights.ts'

/** A salesperson who sees only their own documents and customers. None of the store's roles is like this, but the rights allow it. */
export const ownRecordsRole = 98

/** For `vi.mock`: adds `ownRecordsRole` to the store's roles. */
export const withOwnRecordsRole = async (original: () => Promise<typeof import('#server/requests/roles.ts')>) => {
  const roles = await original()
  const rights = [
    ...roles.rightsOfRole(4).filter(right => right !== Right.seeAllSales && right !== Right.seeAllCustomers),
    Right.ownReservations,
  ]
  return { ...roles, rightsOfRole: (RoleID: number) => RoleID === ownRecordsRole ? rights : roles.rightsOfRole(RoleID) }
}
