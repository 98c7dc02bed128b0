/** Less than this is a browser's own bar. */
const minKeyboardHeight = 100
/** With less height than this, what stands fixed above and below the fields leaves them none: on phones that lie on their side. */
const minUsableHeight = 200

/**
 * Some phones lay their keyboard over the page: `--keyboard` is the height that it covers, so that what stands at the foot can rise
 * above it. They also push the page up until the field is in sight: by `--lifted`, which has to be taken back from what has risen by
 * itself. Whoever has zoomed in moves over the page himself, and would never reach what moves along.
 * Others make the window smaller: `typing` is the page's class meanwhile. Where people have enlarged everything, the window is small
 * all along. `low` is the page's class while hardly any height is left, for whatever reason.
 */
export const followKeyboard = () => {
  const root = document.documentElement
  const screen = window.visualViewport
  const follow = ({ type }: Event) => {
    if (!screen) return
    const left = screen.height * screen.scale
    const covered = root.clientHeight - left
    const isOpen = covered > minKeyboardHeight
    const isZoomed = screen.scale > 1.01
    root.style.setProperty('--keyboard', `${isOpen ? Math.round(covered) : 0}px`)
    root.style.setProperty('--lifted', `${isOpen && !isZoomed ? Math.round(screen.offsetTop) : 0}px`)
    root.classList.toggle('low', left < minUsableHeight)
    if (left < minUsableHeight && type === 'resize') document.activeElement?.scrollIntoView({ block: 'nearest' })
  }
  for (const change of ['resize', 'scroll']) screen?.addEventListener(change, follow)

  let { clientWidth: width, clientHeight: whole } = root
  // Asked when the size changes, not when the cursor does: a button that is being pressed stays where it is.
  addEventListener('resize', () => {
    const { clientWidth, clientHeight } = root
    whole = clientWidth === width ? Math.max(whole, clientHeight) : clientHeight
    width = clientWidth
    root.classList.toggle('typing', whole - clientHeight > minKeyboardHeight && document.activeElement?.matches(':read-write') === true)
  })
}
