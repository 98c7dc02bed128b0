/**
 * Plain letters, Chinese characters and the line breaks that `anyContainsSql` puts between columns have no accents to remove.
 * SQLite converts such texts by itself, several times as fast as with a call of `folded` for each row.
 */
const foldedColumn = (column: string) => `iif(${column} glob '*[^\n -~一-龥]*', folded(${column}), lower(replace(${column}, ' ', '')))`

/** Whether a column holds what somebody looks for, as `folded` leaves it. An empty search finds everything. */
export const containsSql = (column: string, wanted = '?') => `instr(${foldedColumn(column)}, ${wanted})`

/** Whether a column is one of the texts in a list. */
export const inListSql = (column: string) => `${column} in (select value from json_each(?))`

/** Whether one of several columns does. */
export const anyContainsSql = (columns: readonly string[], wanted: string) => containsSql(`concat_ws(char(10), ${columns.join(', ')})`, wanted)
