import { shallowReactive } from 'vue'
import type { Reply } from '#model/reply.ts'
import { useFormSubmit } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { errorText } from '#src/datas/http.ts'
import { showModal, showToast } from '#src/runtime/dialogs.ts'

export interface Choices<T> {
  /** Nothing until they were read. */
  rows?: readonly T[]
  /** Why they can't be shown. */
  trouble?: string
  isEditing: boolean
  toggleEdit: () => void
  read: () => Promise<void>
  /** Asks, and deletes one. */
  remove: (question: string, call: () => Promise<Reply>, inUse: string, title?: string) => Promise<void>
}

/** The categories, units, brands or items of a store: they are chosen, and kept in order, on the same page. */
export const useChoices = <T>(readRows: () => Promise<Reply<T[]>>) => {
  const { send } = useFormSubmit()

  const read = async () => {
    const reply = await readRows()
    if (reply.ret === 200) choices.rows = reply.Data ?? []
    else choices.trouble = errorText(reply)
  }

  const choices: Choices<T> = shallowReactive({
    isEditing: false,
    toggleEdit: () => { choices.isEditing = !choices.isEditing },
    read,
    remove: async (question, call, inUse, title = '') => {
      if (!await showModal({ title: translateTxt(title), content: translateTxt(question), danger: true })) return
      if (!await send(call, reply => reply.ret === 205 ? inUse : errorText(reply))) return
      showToast(translateTxt('删除成功'), { success: true })
      await read()
    },
  })
  return choices
}
