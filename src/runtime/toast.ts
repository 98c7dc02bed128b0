import { reactive } from 'vue'
import { isOnTop, usePage, type ToastRecord } from '#src/runtime/pages.ts'
import { showToScreenReadersUntilRead, type TapOnNotice } from '#src/runtime/liveNotice.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

interface ToastOptions {
  type?: string
  text?: string
  /** Minimum in milliseconds. A long text stays until users have had time to read it. */
  timer?: number
  tap?: TapOnNotice
}

const kinds: Partial<Record<string, Pick<ToastRecord, 'type' | 'cls'>>> = {
  success: { type: 'success_no_circle', cls: 'toast-success' },
  cancel: { type: 'cancel', cls: 'toast-cancel' },
  forbidden: { type: 'warn', cls: 'toast-forbidden' },
  text: { type: '', cls: 'toast-text' },
}

/** Short notices that belong to a page: they cover only that page, and vanish with it. */
export const useToast = (): { show: (options?: ToastOptions) => Promise<void> } => {
  const page = usePage()
  return {
    /** Resolves when the notice is hidden. A second notice replaces the first immediately. */
    show: async ({ type, text = translate(txt('已完成')), timer = 1500, tap }: ToastOptions = {}) => {
      const toast: ToastRecord = reactive({ ...kinds[type ?? ''] ?? { type: type ?? 'success', cls: '' }, text, visible: true })
      page.toast = toast
      await showToScreenReadersUntilRead(text, timer, tap, () => isOnTop(page))
      toast.visible = false
    },
  }
}
