import type { StoreNotice } from '#model/store.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The selected notice of the store. It is passed on, because the server can't return a single one. */
    storeNoticeItem: StoreNotice & { Content: string }
  }
}

/** A system notice or a notice of the store. */
export interface NoticeRow {
  NoticeID: number
  Title: string
  day: string
  isRead: boolean
  open: () => void
}
