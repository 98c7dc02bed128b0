import { refuse } from '#server/answers.ts'
import { overdrawn, type Change } from '#server/ledger/ledger.ts'
import { toAmount, type Books } from '#server/ledger/movements.ts'

/** Refuses a document that took more goods out of a warehouse than lay there. */
export const checkStock = ({ db }: Books, changes: readonly Change[]) => {
  const short = overdrawn(changes, 'stock')
  if (!short) return
  const name = db.get<{ ProductName: string }>('select ProductName from product where ProductID = ?', short.ItemID)?.ProductName
  refuse('【{}】库存数量不足，当前库存为:{}', -1, name ?? '', toAmount(short.Balance - short.Units))
}
