/**
 * The id of a store's data set, as the app sends it. `Book` is empty for a store's first data set, and absent in records
 * that older releases stored.
 */
export const dataSetID = (Book?: string) => Book || 'first'

/** The ids of data sets that began when the server was restored from a backup have this prefix. */
export const restoredPrefix = 'restored'

export const isRestoredDataSet = (Book?: string) => dataSetID(Book).startsWith(restoredPrefix)
