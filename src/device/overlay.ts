import { createApp, type Component } from 'vue'
import { interceptBack } from '#src/runtime/backButton.ts'

/**
 * Shows a component over the whole screen, until it emits `end`, the person goes back, or the returned function is called.
 * `ended` gets the value of the event `end`.
 */
export const showOverlay = <Answer>(view: Component, props: Record<string, unknown>, ended: (answer?: Answer) => void) => {
  const before = document.activeElement
  const place = document.body.appendChild(document.createElement('div'))
  const end = (answer?: Answer) => {
    uncover()
    app.unmount()
    place.remove()
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    ended(answer)
  }
  const uncover = interceptBack(() => end(), 'open')
  const app = createApp(view, { ...props, onEnd: end })
  app.mount(place)
  // For keyboards and screen readers the focus moves into the view. It returns when the view closes.
  place.querySelector<HTMLElement>('button')?.focus({ preventScroll: true })
  return () => end()
}
