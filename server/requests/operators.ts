import type { Db } from '#server/data/db.ts'

interface Operated {
  OperatorID: number
  OperatorName?: string
}

const isOperated = (value: object): value is Operated =>
  'OperatorID' in value && typeof value.OperatorID === 'number' && !('OperatorName' in value)

/** Names whoever made a document wherever an answer holds one: he may have left since, and no list of staff knows him. */
export const nameOperators = (db: Db, answer: unknown) => {
  const names = new Map<number, string>()
  const nameOf = (UserID: number) => {
    const name = names.get(UserID) ?? db.get<{ UserName: string }>('select UserName from user where UserID = ?', UserID)?.UserName ?? ''
    names.set(UserID, name)
    return name
  }
  const visit = (value: unknown) => {
    if (typeof value !== 'object' || value === null) return
    if (isOperated(value)) value.OperatorName = nameOf(value.OperatorID)
    for (const each of Object.values(value)) if (typeof each === 'object') visit(each)
  }
  visit(answer)
}
