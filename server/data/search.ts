/**
 * Plain letters and Chinese characters bear no marks, and nor does what `anyHolds` writes between columns:
 * SQLite folds them by itself, several times as fast as a call for each row.
 */
const foldedColumn = (column: string) => `iif(${column} glob '*[^\n -~一-龥]*', folded(${column}), lower(replace(${column}, ' ', '')))`

/** Whether a column holds what somebody looks for, as `folded` leaves it. An empty search finds everything. */
export const containsSql = (column: string, wanted = '?') => `instr(${foldedColumn(column)}, ${wanted})`

/** Whether a column is one of the texts in a list. */
export const inListSql = (column: string) => `${column} in (select value from json_each(?))`

/** Whether one of several columns does. */
export const anyContainsSql = (columns: readonly string[], wanted: string) => containsSql(`concat_ws(char(10), ${columns.join(', ')})`, wanted)
