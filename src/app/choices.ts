import { shallowReactive } from 'vue'
import type { Reply } from '#model/reply.ts'
import { useFormSubmit } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { errorText } from '#src/datas/http.ts'
import { showModal, showToast } from '#src/runtime/dialogs.ts'

export interface Choices<T> {
  /** Missing until loaded. */
  rows?: readonly T[]
  /** Why the rows can't be shown. */
  trouble?: string
  isEditing: boolean
  toggleEdit: () => void
  read: () => Promise<void>
  /** Asks the `question`, then deletes a row with `call`. `inUse` is the notice if the row is still in use. */
  remove: (question: string, call: () => Promise<Reply>, inUse: string, title?: string) => Promise<void>
}

/**
 * For pages on which users edit a list, and usually also choose from it: categories, units, brands, employees, and the items
 * under which income and expenses are booked, such as rent.
 */
export const useEditableChoices = <T>(readRows: () => Promise<Reply<T[]>>) => {
  const { send } = useFormSubmit({ isPageForm: false })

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
