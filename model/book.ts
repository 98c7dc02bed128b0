/** What travels for the book of a store: its first one has no mark, and each deletion of the store's data begins another. Records of earlier builds have none. */
export const bookName = (Book?: string) => Book || 'first'
