/** In pixels. If the window shrinks by less, it is a browser's own bar, not the keyboard. */
const minKeyboardHeight = 100
/** In pixels. With less height, as on phones in landscape, the fixed parts above and below the fields would leave no room for them. */
const minUsableHeight = 200

/**
 * Tells the styles how much room the phone's keyboard leaves:
 * - `--keyboard`: the height that it covers, on phones that lay it over the page. What stands at the foot can rise above it.
 * - `--lifted`: by how much these phones push the page up to show the field. What has risen by itself must subtract this. It is 0 while
 *   the page is zoomed: users then pan it by hand, and would never reach something that moves along.
 * - `typing`: the page's class while the keyboard is open, on phones that make the window smaller instead. If the user has enlarged
 *   everything, the window is always small, which doesn't count.
 * - `low`: the page's class while hardly any height is left, for whatever reason.
 */
export const trackKeyboard = () => {
  const root = document.documentElement
  const screen = window.visualViewport
  const updateStyles = ({ type }: Event) => {
    if (!screen) return
    const visibleHeight = screen.height * screen.scale
    const coveredHeight = root.clientHeight - visibleHeight
    const isOpen = coveredHeight > minKeyboardHeight
    const isZoomed = screen.scale > 1.01
    root.style.setProperty('--keyboard', `${isOpen ? Math.round(coveredHeight) : 0}px`)
    root.style.setProperty('--lifted', `${isOpen && !isZoomed ? Math.round(screen.offsetTop) : 0}px`)
    root.classList.toggle('low', visibleHeight < minUsableHeight)
    if (visibleHeight < minUsableHeight && type === 'resize') document.activeElement?.scrollIntoView({ block: 'nearest' })
  }
  for (const change of ['resize', 'scroll']) screen?.addEventListener(change, updateStyles)

  let { clientWidth: width, clientHeight: fullHeight } = root
  // `typing` changes when the window's size does, not when the focus does. Otherwise a button could move while it is being pressed.
  addEventListener('resize', () => {
    const { clientWidth, clientHeight } = root
    fullHeight = clientWidth === width ? Math.max(fullHeight, clientHeight) : clientHeight
    width = clientWidth
    root.classList.toggle('typing', fullHeight - clientHeight > minKeyboardHeight && document.activeElement?.matches(':read-write') === true)
  })
}
