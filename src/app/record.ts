import { isDone, saysNotFound, type Edited, type Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { errorText } from '#src/datas/http.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { isOnTop, usePageState, usePage } from '#src/runtime/pages.ts'
import { hasUncertainSubmission, submissionKeys } from '#src/runtime/submission.ts'
import { copy } from '#src/utils/lists.ts'
import { txt } from '#src/utils/txt.ts'

const comparableJson = (value: unknown) => JSON.stringify(value, (field, part) => field in submissionKeys ? undefined : part)
const isSameInput = (a: unknown, b: unknown) => comparableJson(a) === comparableJson(b)

/** The fields that the user changed, with their values before the change. */
export const previousValues = <T extends object>(loaded: T, typed: T) => {
  const before: Partial<T> = {}
  for (const field in { ...typed, ...loaded }) if (!isSameInput(loaded[field], typed[field])) before[field] = loaded[field]
  return before
}

export const isChanged = <T extends object>(loaded: T, typed: T) => Object.keys(previousValues(loaded, typed)).length > 0

/** A record as it was loaded, and as the user has edited it. */
export interface LocalEdit<T> {
  loaded: T
  typed: T
}

/** Puts the fields that the user changed into the latest version of the record. */
export const applyEdit = <T extends object>(latest: T, { loaded, typed }: LocalEdit<T>) => {
  const merged = { ...latest }
  for (const field in previousValues(loaded, typed)) merged[field] = typed[field]
  return merged
}

interface RecordState<T> {
  /** As shown on the screen, with the user's changes. */
  item?: T
  /** As the server returned it last. */
  loaded?: T
  isEditing: boolean
  /** Why the record can't be shown. */
  trouble?: string
  /** The user's changes, if somebody else has saved the record first. They can still be applied to the new version. */
  overtaken?: LocalEdit<T>
}

interface RecordOptions<T> {
  /** The notice if the server doesn't have the record. */
  notFoundText?: string
  merge?: (latest: T, typed: LocalEdit<T>) => T
  /** The page always shows the record as a form, even after it was saved. */
  isForm?: boolean
}

/**
 * A record that a page shows, and perhaps edits. What the user has changed survives a reload of the page. If the record is
 * read again during an edit, the changed fields stay, and all others are updated.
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

  /** Whether the user has made changes that aren't saved. */
  const hasChanges = () => record.loaded !== undefined && record.item !== undefined && isChanged(record.loaded, record.item)

  let latestLoad: Promise<void> | undefined
  const reload = (isAutoRefresh: boolean) => {
    record.trouble = undefined
    const thisLoad: Promise<void> = read().then(reply => {
      if (thisLoad !== latestLoad) return latestLoad
      // The record vanishes from the page if the user may not see it any more (-403). A deleted record stays while it is being edited.
      const isGone = reply.ret === -403 || (reply.ret === 404 || saysNotFound(reply)) && !record.isEditing
      if (isGone) Object.assign(record, { item: undefined, loaded: undefined, overtaken: undefined, isEditing: isForm })
      // A background refresh doesn't touch a record that is being edited. Nor does any other one if a try without a reply
      // may have been saved: the form has to be sent again with the same changes and the same previous values.
      if (record.isEditing && (isAutoRefresh || hasChanges() && hasUncertainSubmission(page))) return undefined
      const { isEditing, loaded, item } = record
      if (isDone(reply) && reply.Data) show(reply.Data, isEditing && loaded && item ? { loaded, typed: item } : undefined)
      else record.trouble = errorText(reply, notFoundText)
      return undefined
    })
    latestLoad = thisLoad
    return thisLoad
  }
  /** Reads the record again, and keeps the user's changes. If several requests are on their way, only the last one counts. */
  const load = () => reload(false)

  return Object.assign(record, {
    load,
    /**
     * Reads the record again, unless it is being edited. If an edit begins before the reply comes, the reply is ignored:
     * scanned products may be on their way into the record.
     */
    refresh: async () => { if (!record.isEditing) await reload(true) },
    /**
     * Reads the latest version before something that can't be undone, since somebody else may have changed the record.
     * Undefined if the record can't be read, which a notice says, or if the user has left the page.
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
    /** To be called when the server has saved the record as shown. */
    saved: () => {
      record.isEditing = isForm
      record.overtaken = undefined
      if (record.item) record.loaded = copy(record.item)
    },
    /** Shows the version that somebody else has saved first. The user's own changes go to `overtaken`. */
    showConflict: () => {
      const { loaded, item } = record
      if (loaded && item && hasChanges()) record.overtaken = { loaded, typed: item }
      if (loaded) show(loaded)
      record.isEditing = isForm
      return load()
    },
    /** Why the record can't be saved now: the user's earlier changes are still in `overtaken`, and there are no new ones. */
    refusal: () => record.overtaken && record.isEditing && !hasChanges() ? txt('您的修改还没有保存') : undefined,
    /**
     * Applies the changes in `overtaken` to the version that somebody else has saved. Waits until that version is loaded:
     * with the old one, the server would only refuse the changes again.
     */
    reapplyEdit: async () => {
      await whileLoading(translateTxt('加载中'), async () => latestLoad)
      if (record.loaded && record.overtaken) show(record.loaded, record.overtaken)
      record.overtaken = undefined
      record.isEditing = true
    },
  })
}

/** Adds the previous values of the changed fields, by which the server merges the edits of several people. */
export const toEditRequest = <T extends object>({ loaded, item }: { loaded: T, item: T }): Edited<T> =>
  ({ ...item, Before: previousValues(loaded, item) })
