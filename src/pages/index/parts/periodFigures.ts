import { shallowRef, watch, type Ref } from 'vue'
import type { SalesIndexRow } from '#model/stat.ts'
import { createSameSessionCheck } from '#src/datas/cache.ts'
import { noReplyText, errorText } from '#src/datas/http.ts'
import { httpStat } from '#src/datas/stat.ts'
import { afterPaint, useAutoRefresh } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { transDate } from '#src/utils/dates.ts'

interface StoredFigures {
  day: string
  seller: number
  rows: SalesIndexRow[]
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The sales figures that the home screen has shown last. */
    periodFigures: StoredFigures
  }
}

/** The sales of one employee, or of the whole store (0). Until they are read, the stored figures are shown if they are of today. */
export const usePeriodFigures = (sellerID: Readonly<Ref<number>>) => {
  const kept = storage.get('periodFigures')
  const rows = shallowRef(kept?.day === transDate() && kept.seller === sellerID.value ? kept.rows : undefined)
  const trouble = shallowRef<string>()
  const read = async () => {
    const [day, requestedID] = [transDate(), sellerID.value]
    // The page was left open overnight: remove yesterday's figures.
    if (storage.get('periodFigures')?.day !== day) rows.value = undefined
    const isStillHere = createSameSessionCheck()
    const { Data = [], ...reply } = await httpStat.getStatsalesUserIndex(requestedID)
    if (requestedID !== sellerID.value || !isStillHere()) return
    trouble.value = reply.ret === 200 ? undefined : errorText(reply, noReplyText)
    if (trouble.value) return
    rows.value = Data
    storage.set('periodFigures', { day, seller: requestedID, rows: Data })
  }
  useAutoRefresh(() => afterPaint().then(read))
  // The user has another role now, and may see other figures.
  watch(sellerID, () => {
    rows.value = undefined
    void read()
  })
  return { rows, trouble, read }
}
