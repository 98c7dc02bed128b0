import type { Call } from '#server/http.ts'

/** Figures that documents move but a person may correct in a record. */
type Figure = 'account' | 'cost'

/** What each phone showed last of such a figure. It matters for minutes, so it lives in memory only. */
export const shownTables = `
  create temp table if not exists shown (
    Phone text not null,
    Figure text not null,
    ItemID integer not null,
    Value real not null,
    primary key (Phone, Figure, ItemID)
  ) without rowid;`

export const show = ({ db, token }: Call, Figure: Figure, ItemID: number, Value: number) => {
  db.run('insert or replace into shown values (?, ?, ?, ?)', token, Figure, ItemID, Value)
}

/**
 * By how much a person changed a figure of a record. A record that comes back as it was shown
 * changes nothing, whatever documents did to the figure in the meantime.
 */
export const corrected = (call: Call, Figure: Figure, ItemID: number, typed: number, current: number) => {
  const seen = call.db.get<{ Value: number }>('select Value from shown where Phone = ? and Figure = ? and ItemID = ?', call.token, Figure, ItemID)
  show(call, Figure, ItemID, typed)
  return typed - (seen?.Value ?? current)
}
