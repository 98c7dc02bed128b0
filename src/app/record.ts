import { isDone, type Edited, type Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { troubleOf } from '#src/datas/http.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { isOnTop, pageState, usePage } from '#src/runtime/pages.ts'
import { mayHaveSaved, notEntered } from '#src/runtime/sent.ts'
import { copy } from '#src/utils/lists.ts'
import { txt } from '#src/utils/written.ts'

const entered = (value: unknown) => JSON.stringify(value, (field, part) => field in notEntered ? undefined : part)
const isSame = (a: unknown, b: unknown) => entered(a) === entered(b)

/** The fields that a person changed, each with what stood there before. */
export const changedFrom = <T extends object>(loaded: T, typed: T) => {
  const before: Partial<T> = {}
  for (const field in { ...typed, ...loaded }) if (!isSame(loaded[field], typed[field])) before[field] = loaded[field]
  return before
}

/** Whether a person changed anything. */
export const isChanged = <T extends object>(loaded: T, typed: T) => Object.keys(changedFrom(loaded, typed)).length > 0

/** What a person typed into a copy of a record. */
export interface Typed<T> {
  loaded: T
  typed: T
}

/** A record as it stands today, with what a person changed in an older copy of it. */
export const withChanges = <T extends object>(today: T, { loaded, typed }: Typed<T>) => {
  const merged = { ...today }
  for (const field in changedFrom(loaded, typed)) merged[field] = typed[field]
  return merged
}

interface Held<T> {
  /** As it stands on the screen, and as the server gave it last. */
  item?: T
  loaded?: T
  isEditing: boolean
  /** Why it can't be shown. */
  trouble?: string
  /** What was typed before somebody else's change came first: it can still be taken over. */
  overtaken?: Typed<T>
}

interface RecordOptions<T> {
  /** What is said when the server doesn't have it. */
  missing?: string
  merge?: (today: T, typed: Typed<T>) => T
  /** The page shows it only to be edited, also after it was saved. */
  isForm?: boolean
}

/**
 * A record that a page shows and, perhaps, edits; `read` brings it. What is being edited outlives a reload of the page, and
 * one of the record: the fields that the person changed stay, all others are those of today.
 */
export const useRecord = <T extends object>(
  read: () => Promise<Reply<T>>,
  { missing, merge = withChanges, isForm = false }: RecordOptions<T> = {},
) => {
  const page = usePage()
  const record = pageState<Held<T>>({ isEditing: isForm }, 'record') as Held<T>

  const show = (today: T, typed?: Typed<T>) => {
    record.item = typed ? merge(copy(today), typed) : copy(today)
    record.loaded = today
  }

  /** Whether something was typed that the server doesn't have. */
  const hasChanges = () => record.loaded !== undefined && record.item !== undefined && isChanged(record.loaded, record.item)

  let latest: Promise<void> | undefined
  const readAnew = (isInPassing: boolean) => {
    record.trouble = undefined
    const mine: Promise<void> = read().then(reply => {
      if (mine !== latest) return latest
      // A record leaves the page when its reader may not see it any more (-403). A deleted one stays while it is being edited.
      const isGone = reply.ret === -403 || reply.ret < 0 && !record.isEditing
      if (isGone) Object.assign(record, { item: undefined, loaded: undefined, overtaken: undefined, isEditing: isForm })
      // What got no answer may be saved. It is sent again as it was, beside what stood here then: what it changed counts from there.
      if (record.isEditing && (isInPassing || hasChanges() && mayHaveSaved(page))) return undefined
      const { isEditing, loaded, item } = record
      if (isDone(reply) && reply.Data) show(reply.Data, isEditing && loaded && item ? { loaded, typed: item } : undefined)
      else record.trouble = troubleOf(reply, missing)
      return undefined
    })
    latest = mine
    return mine
  }
  /** Reads it anew; what was typed stays. Only the last answer counts. */
  const load = () => readAnew(false)

  return Object.assign(record, {
    load,
    /**
     * Reads it anew while it is only looked at. What somebody has begun to edit by the time of the answer stays as it is: goods that he has
     * scanned may be on their way to it.
     */
    refresh: async () => { if (!record.isEditing) await readAnew(true) },
    /**
     * The record as it is by now, for what can't be taken back: somebody else may have changed it. Nothing where it can't be read, which is
     * said, or where its page was left meanwhile.
     */
    today: async () => {
      await whileLoading(translateTxt('加载中'), load)
      if (record.trouble) showToast(translateTxt(record.trouble))
      return record.trouble || !isOnTop(page) ? undefined : record.item
    },
    hasChanges,
    edit: () => { record.isEditing = true },
    cancel: () => {
      record.isEditing = isForm
      if (record.loaded) show(record.loaded)
      if (mayHaveSaved(page)) void load()
    },
    /** The server has taken the record as it stands on the screen. */
    saved: () => {
      record.isEditing = isForm
      record.overtaken = undefined
      if (record.item) record.loaded = copy(record.item)
    },
    /** Shows the record as somebody else has left it. */
    overtake: () => {
      const { loaded, item } = record
      if (loaded && item && hasChanges()) record.overtaken = { loaded, typed: item }
      if (loaded) show(loaded)
      record.isEditing = isForm
      return load()
    },
    /** Why it can't be saved as it stands: what the person typed is neither taken over nor replaced by anything else. */
    refusal: () => record.overtaken && record.isEditing && !hasChanges() ? txt('您的修改还没有保存') : undefined,
    /** Goes on with what was typed before, beside what somebody else has saved: until that has come, it would only be refused again. */
    takeOver: async () => {
      await whileLoading(translateTxt('加载中'), async () => latest)
      if (record.loaded && record.overtaken) show(record.loaded, record.overtaken)
      record.overtaken = undefined
      record.isEditing = true
    },
  })
}

/** A changed record as it goes to the server. */
export const edited = <T extends object>({ loaded, item }: { loaded: T, item: T }): Edited<T> =>
  ({ ...item, Before: changedFrom(loaded, item) })
