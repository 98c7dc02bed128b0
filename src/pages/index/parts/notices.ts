import type { StoreNotice, SystemNotice } from '#model/store.ts'
import { httpStore } from '#src/datas/store.ts'
import { httpNoticeSystem } from '#src/datas/system.ts'
import { PageSize, MaxPageSize } from '#src/runtime/settings.ts'
import { serverNow } from '#src/utils/clock.ts'

/** The notices that the home screen shows in a dialog: from the service or from the store. */
export type Notices = { of: 'system', rows: SystemNotice[] } | { of: 'store', rows: StoreNotice[] }

const maxNoticeAge = 15 * 24 * 3600

/** The service's notices are only shown if the newest one is unread and recent. */
const isUnreadAndRecent = (newest: SystemNotice | undefined) =>
  newest !== undefined && !newest.ReadTime && serverNow() / 1000 - newest.Created < maxNoticeAge

/** The store's unread notices, if there are any. `ret` tells whether the server has replied. */
export const fetchUnreadStoreNotices = async (): Promise<{ ret: number, notices?: Notices }> => {
  const { ret, Data = [] } = await httpStore.getNoticPageList({ StartDate: 0, EndDate: 0, PageSize: MaxPageSize, Page: 1 })
  if (ret !== 200 || Data[0]?.IsReading !== 0) return { ret }
  return { ret, notices: { of: 'store', rows: Data.filter(({ IsReading }) => IsReading === 0) } }
}

/** The notices to show when the home screen opens: those of the service or, if none are new, those of the store. */
export const fetchNoticesToShow = async (): Promise<Notices | undefined> => {
  const { ret, Data = [] } = await httpNoticeSystem.postNotices({ PageSize, Page: 1 })
  if (ret !== 200) return undefined
  return isUnreadAndRecent(Data[0]) ? { of: 'system', rows: Data } : (await fetchUnreadStoreNotices()).notices
}
