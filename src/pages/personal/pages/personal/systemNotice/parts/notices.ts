import type { StoreNotice } from '#model/store.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The notice of the store that was tapped: the page that shows it has nowhere else to read it. */
    storeNoticeItem: StoreNotice & { Content: string }
  }
}

/** A notice in the list, of either kind. */
export interface NoticeRow {
  NoticeID: number
  Title: string
  day: string
  isRead: boolean
  open: () => void
}
