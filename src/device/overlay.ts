import { createApp, type Component } from 'vue'
import { interceptBack } from '#src/runtime/backButton.ts'

/**
 * Shows a component over the whole screen, until it emits `end`, the user goes back, or the returned function is called.
 * `onClosed` gets the value of the event `end`.
 */
export const showOverlay = <Answer>(view: Component, props: Record<string, unknown>, onClosed: (answer?: Answer) => void) => {
  const focusedBefore = document.activeElement
  const container = document.body.appendChild(document.createElement('div'))
  const end = (answer?: Answer) => {
    uncover()
    app.unmount()
    container.remove()
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true })
    onClosed(answer)
  }
  const uncover = interceptBack(() => end(), 'open')
  const app = createApp(view, { ...props, onEnd: end })
  app.mount(container)
  // For keyboards and screen readers the focus moves into the view. It returns when the view closes.
  container.querySelector<HTMLElement>('button')?.focus({ preventScroll: true })
  return () => end()
}
