/**
 * What travels for the book of a store: its first one has no mark, and each deletion of the store's data begins another.
 * Records of earlier builds have none.
 */
export const dataSetID = (Book?: string) => Book || 'first'

/** So begin the marks of the books that stores were given when their server was restored from a backup. */
export const restoredPrefix = 'restored'

export const isRestoredDataSet = (Book?: string) => dataSetID(Book).startsWith(restoredPrefix)
