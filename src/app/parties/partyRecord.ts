import type { Reply } from '#model/reply.ts'
import { useFormSubmit } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { mergeParty, type PartyConfig, type PartyRecord } from '#src/app/parties/partyConfig.ts'
import { hasSpecialCharacter, codeFromInitials, specialRefusal, normalizeName } from '#src/app/parties/partyRules.ts'
import { toEditRequest, isChanged, useRecord } from '#src/app/record.ts'
import { errorText } from '#src/datas/http.ts'
import { showModal, showToast } from '#src/runtime/dialogs.ts'
import { useLeaveGuard, confirmDropEntries } from '#src/runtime/leaveGuard.ts'
import { isOnTop, navigateBack, redirectTo, usePage } from '#src/runtime/pages.ts'
import { checkPhoneNumber } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

const withNormalizedName = <T extends PartyRecord>({ name, withName }: PartyConfig<T>, party: T, loaded?: T): T =>
  ({ ...party, ...withName(normalizeName(name(party), loaded && name(loaded))) })

/** Why a party can't be saved with this name. `emptyNameText` is the notice for an empty one. */
const nameRefusal = (name: string, emptyNameText: string) => {
  if (!name) return emptyNameText
  return hasSpecialCharacter(name) ? specialRefusal : undefined
}

/**
 * Returns a function that saves a new customer or supplier. Then the new record opens if the form was opened from a list
 * (`upperStory` is 1). If it was opened from a picker, the record goes to the page that uses the picker.
 */
export const useNewPartySubmit = <T extends PartyRecord>(form: PartyConfig<T>, blank: T, typed: () => T) => {
  const page = usePage()
  const isFromList = page.options.upperStory === '1'
  const { tell, send, finish } = useFormSubmit()
  useLeaveGuard(() => isChanged(blank, typed()))

  /**
   * Passes the new record to the page that needs a customer or supplier: as the server has stored it or, if it can't be
   * read, as it was sent.
   */
  const handOver = async (sent: T, ID: number) => {
    const { ret, Data } = await form.read(ID)
    // If the user has gone back in the meantime, don't choose the new record for them.
    if (!isOnTop(page)) return
    form.handOver(ret === 200 && Data ? Data : sent, ID)
    navigateBack(2)
  }

  return async () => {
    const party = withNormalizedName(form, typed())
    const refusal = nameRefusal(form.name(party), form.texts.newUnnamed) ?? form.check?.(party)
    if (refusal) return void tell(refusal)
    const sent = { ...party, Code: codeFromInitials(form.name(party)) }
    const reply = await send(() => form.create(sent), form.refusal)
    if (!reply) return
    form.announce?.()
    const ID = Number(reply.Data)
    await finish(txt('添加成功'), () => isFromList ? redirectTo(form.page(ID)) : handOver(sent, ID), 1000)
  }
}

/** Reads, edits and deletes a stored customer or supplier. `onDeleted` runs before the page goes back. */
export const usePartyRecord = <T extends PartyRecord>(form: PartyConfig<T>, ID: number, onDeleted?: (party: T) => void) => {
  const { texts } = form
  const { tell, hasValidTexts, send, finish } = useFormSubmit()
  const record = useRecord(() => form.read(ID), { notFoundText: texts.missing, merge: (latest, typed) => mergeParty(form, latest, typed) })
  useLeaveGuard(record.hasChanges)
  /** Asks before another page opens and unsaved changes are lost. */
  const mayLeave = async () => !record.hasChanges() || confirmDropEntries()

  const save = async () => {
    if (record.trouble) await record.load()
    const { loaded, trouble } = record
    if (!record.item || !loaded) return
    const item = withNormalizedName(form, record.item, loaded)
    const refusal = trouble ?? nameRefusal(form.name(item), texts.unnamed)
    if (refusal) return void tell(refusal)
    if (item.Mobile && item.Mobile !== loaded.Mobile && !checkPhoneNumber(item.Mobile)) {
      return showToast(translateTxt('请输入正确的手机号码'), { duration: 2000 })
    }
    if (!hasValidTexts()) return
    item.Code ||= codeFromInitials(form.name(item))
    if (!await showModal({ content: translateTxt(texts.mayWrite) })) return
    // If only the reply was lost, the changes may be saved: read the record to see which are left.
    if (!await send(() => form.write(toEditRequest({ loaded, item })))) return record.load()
    record.item = item
    record.saved()
    void tell(texts.written)
    // Someone else may have changed other fields in the meantime.
    await record.load()
  }

  const { send: sendDeletion } = useFormSubmit({ isPageForm: false })
  const remove = async () => {
    const { loaded } = record
    if (!loaded || !await showModal({ content: translateTxt(texts.mayRemove), danger: true })) return
    const refusalOf = (reply: Reply) => reply.ret === 205 ? txt('已发生业务数据，无法直接删除') : errorText(reply, txt('删除失败'))
    if (!await sendDeletion(() => form.remove(ID), refusalOf)) return
    onDeleted?.(loaded)
    await finish(txt('删除成功'), navigateBack, 1000)
  }

  return { record, tell, mayLeave, save, remove }
}
