import { isDone, type Edited, type Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { errorText } from '#src/datas/http.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { isOnTop, usePageState, usePage } from '#src/runtime/pages.ts'
import { hasUncertainSubmission, submissionKeys } from '#src/runtime/submission.ts'
import { copy } from '#src/utils/lists.ts'
import { txt } from '#src/utils/txt.ts'

const inputJson = (value: unknown) => JSON.stringify(value, (field, part) => field in submissionKeys ? undefined : part)
const isSameInput = (a: unknown, b: unknown) => inputJson(a) === inputJson(b)

/** The fields that a person changed, each with what stood there before. */
export const previousValues = <T extends object>(loaded: T, typed: T) => {
  const before: Partial<T> = {}
  for (const field in { ...typed, ...loaded }) if (!isSameInput(loaded[field], typed[field])) before[field] = loaded[field]
  return before
}

/** Whether a person changed anything. */
export const isChanged = <T extends object>(loaded: T, typed: T) => Object.keys(previousValues(loaded, typed)).length > 0

/** What a person typed into a copy of a record. */
export interface LocalEdit<T> {
  loaded: T
  typed: T
}

/** A record as it stands today, with what a person changed in an older copy of it. */
export const applyEdit = <T extends object>(latest: T, { loaded, typed }: LocalEdit<T>) => {
  const merged = { ...latest }
  for (const field in previousValues(loaded, typed)) merged[field] = typed[field]
  return merged
}

interface RecordState<T> {
  /** As it stands on the screen, and as the server gave it last. */
  item?: T
  loaded?: T
  isEditing: boolean
  /** Why it can't be shown. */
  trouble?: string
  /** What was typed before somebody else's change came first: it can still be taken over. */
  overtaken?: LocalEdit<T>
}

interface RecordOptions<T> {
  /** What is said when the server doesn't have it. */
  notFoundText?: string
  merge?: (latest: T, typed: LocalEdit<T>) => T
  /** The page shows it only to be edited, also after it was saved. */
  isForm?: boolean
}

/**
 * A record that a page shows and, perhaps, edits; `read` brings it. What is being edited outlives a reload of the page, and
 * one of the record: the fields that the person changed stay, all others are those of today.
 */
export const useRecord = <T extends object>(
  read: () => Promise<Reply<T>>,
  { notFoundText, merge = applyEdit, isForm = false }: RecordOptions<T> = {},
) => {
  const page = usePage()
  const record = usePageState<RecordState<T>>({ isEditing: isForm }, 'record') as RecordState<T>

  const show = (latest: T, typed?: LocalEdit<T>) => {
    record.item = typed ? merge(copy(latest), typed) : copy(latest)
    record.loaded = latest
  }

  /** Whether something was typed that the server doesn't have. */
  const hasChanges = () => record.loaded !== undefined && record.item !== undefined && isChanged(record.loaded, record.item)

  let latestLoad: Promise<void> | undefined
  const reload = (isAutoRefresh: boolean) => {
    record.trouble = undefined
    const thisLoad: Promise<void> = read().then(reply => {
      if (thisLoad !== latestLoad) return latestLoad
      // A record leaves the page when its reader may not see it any more (-403). A deleted one stays while it is being edited.
      const isGone = reply.ret === -403 || reply.ret < 0 && !record.isEditing
      if (isGone) Object.assign(record, { item: undefined, loaded: undefined, overtaken: undefined, isEditing: isForm })
      // What got no answer may be saved. It is sent again as it was, beside what stood here then: what it changed counts from there.
      if (record.isEditing && (isAutoRefresh || hasChanges() && hasUncertainSubmission(page))) return undefined
      const { isEditing, loaded, item } = record
      if (isDone(reply) && reply.Data) show(reply.Data, isEditing && loaded && item ? { loaded, typed: item } : undefined)
      else record.trouble = errorText(reply, notFoundText)
      return undefined
    })
    latestLoad = thisLoad
    return thisLoad
  }
  /** Reads it anew; what was typed stays. Only the last answer counts. */
  const load = () => reload(false)

  return Object.assign(record, {
    load,
    /**
     * Reads it anew while it is only looked at. What somebody has begun to edit by the time of the answer stays as it is: goods that he has
     * scanned may be on their way to it.
     */
    refresh: async () => { if (!record.isEditing) await reload(true) },
    /**
     * The record as it is by now, for what can't be taken back: somebody else may have changed it. Nothing where it can't be read, which is
     * said, or where its page was left meanwhile.
     */
    fetchLatest: async () => {
      await whileLoading(translateTxt('加载中'), load)
      if (record.trouble) showToast(translateTxt(record.trouble))
      return record.trouble || !isOnTop(page) ? undefined : record.item
    },
    hasChanges,
    edit: () => { record.isEditing = true },
    cancel: () => {
      record.isEditing = isForm
      if (record.loaded) show(record.loaded)
      if (hasUncertainSubmission(page)) void load()
    },
    /** The server has taken the record as it stands on the screen. */
    saved: () => {
      record.isEditing = isForm
      record.overtaken = undefined
      if (record.item) record.loaded = copy(record.item)
    },
    /** Shows the record as somebody else has left it. */
    showConflict: () => {
      const { loaded, item } = record
      if (loaded && item && hasChanges()) record.overtaken = { loaded, typed: item }
      if (loaded) show(loaded)
      record.isEditing = isForm
      return load()
    },
    /** Why it can't be saved as it stands: what the person typed is neither taken over nor replaced by anything else. */
    refusal: () => record.overtaken && record.isEditing && !hasChanges() ? txt('您的修改还没有保存') : undefined,
    /** Goes on with what was typed before, beside what somebody else has saved: until that has come, it would only be refused again. */
    reapplyEdit: async () => {
      await whileLoading(translateTxt('加载中'), async () => latestLoad)
      if (record.loaded && record.overtaken) show(record.loaded, record.overtaken)
      record.overtaken = undefined
      record.isEditing = true
    },
  })
}

/** A changed record as it goes to the server. */
export const toEditRequest = <T extends object>({ loaded, item }: { loaded: T, item: T }): Edited<T> =>
  ({ ...item, Before: previousValues(loaded, item) })
