import type { Db } from '#server/data/db.ts'

interface HasOperator {
  OperatorID: number
  OperatorName?: string
}

const hasUnnamedOperator = (value: object): value is HasOperator =>
  'OperatorID' in value && typeof value.OperatorID === 'number' && !('OperatorName' in value)

/**
 * Adds `OperatorName` to everything in a reply that has an `OperatorID`. The app can't look it up in its list of employees:
 * the operator may have left.
 */
export const addOperatorNames = (db: Db, reply: unknown) => {
  const names = new Map<number, string>()
  const nameOf = (UserID: number) => {
    const name = names.get(UserID) ?? db.get<{ UserName: string }>('select UserName from user where UserID = ?', UserID)?.UserName ?? ''
    names.set(UserID, name)
    return name
  }
  const visit = (value: unknown) => {
    if (typeof value !== 'object' || value === null) return
    if (hasUnnamedOperator(value)) value.OperatorName = nameOf(value.OperatorID)
    for (const each of Object.values(value)) if (typeof each === 'object') visit(each)
  }
  visit(reply)
}
