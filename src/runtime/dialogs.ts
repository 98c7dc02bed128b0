import { closeDialog, showConfirmDialog } from 'vant/es/dialog'
import {
  allowMultipleToast, setToastDefaultOptions, showLoadingToast, showToast as showVantToast, type ToastWrapperInstance,
} from 'vant/es/toast'
import { closeCover, interceptBack, blockBackButton } from '#src/runtime/backButton.ts'
import { showToScreenReadersUntilRead } from '#src/runtime/liveNotice.ts'
import { translate } from '#src/runtime/translate.ts'
import '#src/static/controls.css'
import tick from '#src/static/pictures/success.svg'
import { txt } from '#src/utils/txt.ts'

allowMultipleToast()
setToastDefaultOptions({ wordBreak: 'break-word' })

interface ToastOptions {
  /** Minimum in milliseconds. A long text stays until users have had time to read it. */
  duration?: number
  /** Blocks taps while the notice is shown. */
  mask?: boolean
  /** Draws a tick above the text. */
  success?: boolean
  /** URL of a picture to draw instead of the tick. */
  picture?: string
}

let notice: ToastWrapperInstance | undefined

/** Shows a short notice over all pages. It replaces the last one. */
export const showToast = (
  message: string,
  { duration = 1500, mask = false, success = false, picture = success ? tick : undefined }: ToastOptions = {},
) => {
  notice?.close()
  const shown = showVantToast({ message, duration: 0, forbidClick: mask, icon: picture, iconSize: 48 })
  notice = shown
  void showToScreenReadersUntilRead(message, duration).then(() => shown.close())
}

/** Hides the notice early, if it is no longer true. */
export const hideToast = () => notice?.close()

/**
 * The loading indicator, until it has vanished from the screen. `holdsTaps`: it blocks taps. `holdsKeys`: it also blocks
 * keys, while something is saved.
 */
let indicator: { toast: ToastWrapperInstance, holdsTaps: boolean, holdsKeys?: boolean } | undefined

/**
 * The app has only one loading indicator: a second call replaces its text, and any `hideLoading` closes it. It vanishes
 * without a transition, so that it doesn't cover the notice that follows.
 */
export const showLoading = (message: string, { mask = true } = {}) => {
  hideLoading()
  indicator = { toast: showLoadingToast({ message, duration: 0, forbidClick: mask, transition: 'none' }), holdsTaps: mask }
}

/** Changes the text of the loading indicator while it is shown, for example when it turns out that the work deletes something. */
export const changeLoadingText = (message: string) => { if (indicator) indicator.toast.message = message }

/**
 * Closes the indicator with the next frame, which also draws the page that has been opened. So that page accepts taps
 * immediately, but none before it is visible.
 */
export const hideLoading = () => {
  const closing = indicator
  if (closing) requestAnimationFrame(() => {
    closing.toast.close()
    if (indicator === closing) indicator = undefined
  })
}

/**
 * Opens a page when loading has finished. The indicator stops blocking taps first: it does so by a style that affects all
 * elements, so the phone would have to compute the styles of the new page twice. Until the page is drawn, a transparent
 * element catches the taps.
 */
export const endLoadingAndOpen = (open: () => void) => {
  const pane = document.createElement('div')
  pane.style.cssText = 'position: fixed; inset: 0'
  document.body.append(pane)
  requestAnimationFrame(() => pane.remove())
  indicator?.toast.close()
  open()
}

/** Shows the indicator until `work` has ended, also if it fails. */
export const whileLoading = async <T>(message: string, work: () => Promise<T>) => {
  showLoading(message)
  try {
    return await work()
  } finally {
    hideLoading()
  }
}

/**
 * Shows the indicator and blocks the back button until `work` has ended. If users could leave the page, they would not see
 * that saving failed, and would lose their input.
 */
export const whileSaving = <T>(work: () => Promise<T>, message = translate(txt('保存中'))) => {
  const release = blockBackButton()
  const saved = whileLoading(message, work)
  if (indicator) indicator.holdsKeys = true
  return saved.finally(release)
}

/**
 * Ignores keys while something is saved, except those of a handheld scanner. The field keeps the focus and the phone's
 * keyboard stays open, so that users who send one note after another can keep typing. A word that the keyboard is composing
 * can't be blocked: outside a form the field loses the focus instead.
 */
export const blockKeysWhileSaving = () => {
  const ignoreKey = (event: Event) => {
    if (!indicator?.holdsKeys) return
    event.preventDefault()
    event.stopPropagation()
    const { target } = event
    if (event.type === 'compositionstart' && target instanceof HTMLElement && !target.closest('form')) target.blur()
  }
  for (const kind of ['keydown', 'beforeinput', 'compositionstart']) addEventListener(kind, ignoreKey, { capture: true })
}

/**
 * A held key counts only once. Its repeats are ignored, since they would press what the first press has opened or focused.
 * In a question or an enlarged picture, Enter doesn't press anything behind it, and Esc closes it like the back button.
 */
export const ignoreHeldKeys = () => addEventListener('keydown', press => {
  const { key, repeat, target } = press
  if (repeat && (key === 'Escape' || key === 'Enter' && !(target instanceof HTMLTextAreaElement))) {
    press.stopPropagation()
    press.preventDefault()
    return
  }
  const panel = target instanceof Element && target.closest('.van-dialog, .van-image-preview')
  if (!panel) return
  if (key === 'Enter' && target === panel) press.preventDefault()
  if (key === 'Escape') {
    press.stopPropagation()
    closeCover()
  }
}, { capture: true })

/** Whether taps are blocked because the app saves or loads. */
export const isBusy = () => indicator?.holdsTaps === true

interface ModalOptions {
  content: string
  title?: string
  /** Whether there is a second button, to refuse. */
  cancel?: boolean
  confirmText?: string
  cancelText?: string
  /**
   * For what can't be undone: the button to agree is red, and the other one says "no". "Cancel" could be understood as
   * cancelling the order or document.
   */
  danger?: boolean
}

let lastQuestion: Promise<unknown> = Promise.resolve()

/** Keeps screen readers inside the dialog. */
const modal = { 'aria-modal': 'true' }

/** Shows a question and resolves to whether the user agreed. If another question is open, this one waits until that is answered. */
export const showModal = ({
  content,
  title = translate(txt('提示')),
  cancel = true,
  danger = false,
  confirmText = translate(txt('确定')),
  cancelText = translate(danger ? txt('siml_否') : txt('取消')),
}: ModalOptions) => {
  const ask = () => new Promise<boolean>(resolve => {
    const focusedBefore = document.activeElement
    const end = (agreed: boolean) => {
      // Unless the user agreed, they stay on the page: the focus returns to where it was.
      if ((!agreed || !cancel) && focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true })
      resolve(agreed)
    }
    const uncover = interceptBack(() => {
      closeDialog()
      end(!cancel)
    }, 'question', undefined, () => document.querySelector<HTMLElement>('.van-dialog'))
    const answer = (agreed: boolean) => {
      uncover()
      end(agreed)
    }
    showConfirmDialog({
      ...modal,
      title,
      message: content,
      showCancelButton: cancel,
      confirmButtonText: confirmText,
      cancelButtonText: cancelText,
      closeOnPopstate: false,
      className: { danger },
      teleport: '#app',
    }).then(() => answer(true), () => answer(false))
  })
  const answer = lastQuestion.then(ask)
  lastQuestion = answer
  return answer
}
