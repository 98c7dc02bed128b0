import { Right } from '#model/rights.ts'

/** A salesperson who sees only what is his own. The rights know such people, the roles of today have none. */
export const ownOnlyRole = 98

/** For `vi.mock`: the store's roles, and this one beside them. */
export const withOwnOnlyRole = async (original: () => Promise<typeof import('#server/requests/roles.ts')>) => {
  const roles = await original()
  const rights = [
    ...roles.rightsOfRole(4).filter(right => right !== Right.seeAllSales && right !== Right.seeAllCustomers),
    Right.ownReservations,
  ]
  return { ...roles, rightsOfRole: (RoleID: number) => RoleID === ownOnlyRole ? rights : roles.rightsOfRole(RoleID) }
}
