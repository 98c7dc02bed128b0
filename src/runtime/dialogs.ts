import { closeDialog, showConfirmDialog } from 'vant/es/dialog'
import {
  allowMultipleToast, setToastDefaultOptions, showLoadingToast, showToast as showVantToast, type ToastWrapperInstance,
} from 'vant/es/toast'
import { closeCover, interceptBack, blockBackButton } from '#src/runtime/backButton.ts'
import { announceUntilRead } from '#src/runtime/liveNotice.ts'
import { translate } from '#src/runtime/translate.ts'
import '#src/static/controls.css'
import tick from '#src/static/pictures/success.svg'
import { txt } from '#src/utils/txt.ts'

allowMultipleToast()
setToastDefaultOptions({ wordBreak: 'break-word' })

interface ToastOptions {
  /** Milliseconds, unless it takes longer to read. */
  duration?: number
  /** Holds back taps while the notice stands. */
  mask?: boolean
  /** Draws a tick above the text. */
  success?: boolean
  /** Address of another picture to draw there. */
  picture?: string
}

let notice: ToastWrapperInstance | undefined

/** The platform's short notice; it stands over every page, in the place of the one before. */
export const showToast = (
  message: string,
  { duration = 1500, mask = false, success = false, picture = success ? tick : undefined }: ToastOptions = {},
) => {
  notice?.close()
  const shown = showVantToast({ message, duration: 0, forbidClick: mask, icon: picture, iconSize: 48 })
  notice = shown
  void announceUntilRead(message, duration).then(() => shown.close())
}

/** Takes the notice away before its time, where it doesn't hold any more. */
export const hideToast = () => notice?.close()

/** The indicator, until it is out of sight, and what it holds back: taps while something is loaded, keys as well while it is saved. */
let indicator: { toast: ToastWrapperInstance, holdsTaps: boolean, holdsKeys?: boolean } | undefined

/**
 * One indicator for the whole app: a second call changes its text, any `hideLoading` closes it at once,
 * out of the way of the notice that follows.
 */
export const showLoading = (message: string, { mask = true } = {}) => {
  hideLoading()
  indicator = { toast: showLoadingToast({ message, duration: 0, forbidClick: mask, transition: 'none' }), holdsTaps: mask }
}

/** The indicator, as far as it stands, says what the work turns out to be. */
export const renameLoading = (message: string) => { if (indicator) indicator.toast.message = message }

/** It goes with the frame that shows the page to which the work led: that takes taps at once, and none before it is seen. */
export const hideLoading = () => {
  const ended = indicator
  if (ended) requestAnimationFrame(() => {
    ended.toast.close()
    if (indicator === ended) indicator = undefined
  })
}

/**
 * Opens a whole new page once the work has led there. The indicator lets go of the taps before: while it holds them back, it has its
 * say in the styles of all that is drawn, and the phone would work out those of the page twice. Until the page is drawn, a pane takes
 * the taps that arrive.
 */
export const openAfterLoading = (open: () => void) => {
  const pane = document.createElement('div')
  pane.style.cssText = 'position: fixed; inset: 0'
  document.body.append(pane)
  requestAnimationFrame(() => pane.remove())
  indicator?.toast.close()
  open()
}

/** Shows the indicator while `work` goes on, however it ends. */
export const whileLoading = async <T>(message: string, work: () => Promise<T>) => {
  showLoading(message)
  try {
    return await work()
  } finally {
    hideLoading()
  }
}

/** Nobody leaves a page that saves: it could not tell of a failure, and what was typed would be gone. */
export const whileSaving = <T>(work: () => Promise<T>, message = translate(txt('保存中'))) => {
  const release = blockBackButton()
  const saved = whileLoading(message, work)
  if (indicator) indicator.holdsKeys = true
  return saved.finally(release)
}

/**
 * What is being saved takes no keys; a scanner's are heard all the same. The cursor stays where it is, and with it the phone's keyboard:
 * whoever sends one note after the other goes on in their field. Words that a keyboard puts together can't be held back:
 * elsewhere they end it.
 */
export const blockKeysWhileSaving = () => {
  const hold = (event: Event) => {
    if (!indicator?.holdsKeys) return
    event.preventDefault()
    event.stopPropagation()
    const { target } = event
    if (event.type === 'compositionstart' && target instanceof HTMLElement && !target.closest('form')) target.blur()
  }
  for (const kind of ['keydown', 'beforeinput', 'compositionstart']) addEventListener(kind, hold, { capture: true })
}

/**
 * A key that is held down counts once: what it brings isn't meant by it, nor what has the cursor next. Enter on a question or a picture
 * presses nothing behind it, and Esc closes it as the back button does.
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

/** The app holds back taps while it saves or loads. */
export const isBusy = () => indicator?.holdsTaps === true

interface ModalOptions {
  content: string
  title?: string
  /** Whether the person may refuse. */
  cancel?: boolean
  confirmText?: string
  cancelText?: string
  /** What is agreed to can't be taken back: the answer is red. "Cancel" beside it would sound like cancelling the order or document. */
  danger?: boolean
}

let lastQuestion: Promise<unknown> = Promise.resolve()

/** Screen readers stay in it too. */
const modal = { 'aria-modal': 'true' }

/** Asks and resolves to whether the person agreed. Questions wait for one another. */
export const showModal = ({
  content,
  title = translate(txt('提示')),
  cancel = true,
  danger = false,
  confirmText = translate(txt('确定')),
  cancelText = translate(danger ? txt('siml_否') : txt('取消')),
}: ModalOptions) => {
  const ask = () => new Promise<boolean>(resolve => {
    const before = document.activeElement
    const end = (agreed: boolean) => {
      // Who stays on the page goes on where he was.
      if ((!agreed || !cancel) && before instanceof HTMLElement) before.focus({ preventScroll: true })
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
