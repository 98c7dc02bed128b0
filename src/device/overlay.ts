import { createApp, type Component } from 'vue'
import { interceptBack } from '#src/runtime/backButton.ts'

/**
 * Draws a view over the whole screen. It ends with its event `end`, with the back button, or when the returned function is called;
 * `ended` gets its answer.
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
  // Keys and screen readers go on in the view, and afterwards where they were.
  place.querySelector<HTMLElement>('button')?.focus({ preventScroll: true })
  return () => end()
}
