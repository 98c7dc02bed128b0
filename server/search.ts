/** Whether a column holds what somebody looks for, as `folded` leaves it. An empty search finds everything. */
export const holds = (column: string, wanted = '?') => `instr(folded(${column}), ${wanted})`
