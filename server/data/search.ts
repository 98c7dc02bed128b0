/**
 * Plain letters, Chinese characters and the line breaks that `anyContainsSql` puts between columns have no accents to remove.
 * SQLite converts such texts by itself, several times as fast as with a call of `folded` for each row.
 */
const foldedColumnSql = (column: string) => `iif(${column} glob '*[^\n -~一-龥]*', folded(${column}), lower(replace(${column}, ' ', '')))`

/** Whether the column contains the searched text, which must come from `foldForSearch`. An empty text matches every row. */
export const containsSql = (column: string, wanted = '?') => `instr(${foldedColumnSql(column)}, ${wanted})`

/** The bound value is a JSON list of texts. */
export const inListSql = (column: string) => `${column} in (select value from json_each(?))`

/** Like `containsSql`, for several columns. It calls `folded` only once for all of them. */
export const anyContainsSql = (columns: readonly string[], wanted: string) => containsSql(`concat_ws(char(10), ${columns.join(', ')})`, wanted)
