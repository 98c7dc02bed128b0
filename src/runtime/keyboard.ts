/** Less than this is a browser's own bar. */
const least = 100

/**
 * Some phones lay their keyboard over the page: `--keyboard` is the height that it covers, so that what stands at the foot can rise above it.
 * They also push the page up until the field is in sight: by `--lifted`, which has to be taken back from what has risen by itself.
 * Others make the window smaller: `typing` is the page's class meanwhile. Where people have enlarged everything, the window is small all along.
 */
export const followKeyboard = () => {
  const root = document.documentElement
  const screen = window.visualViewport
  const follow = () => {
    if (!screen) return
    const covered = root.clientHeight - screen.height * screen.scale
    const isOpen = covered > least
    root.style.setProperty('--keyboard', `${isOpen ? Math.round(covered) : 0}px`)
    root.style.setProperty('--lifted', `${isOpen ? Math.round(screen.offsetTop) : 0}px`)
  }
  for (const change of ['resize', 'scroll']) screen?.addEventListener(change, follow)

  let { clientWidth: width, clientHeight: whole } = root
  // Asked when the size changes, not when the cursor does: a button that is being pressed stays where it is.
  addEventListener('resize', () => {
    const { clientWidth, clientHeight } = root
    whole = clientWidth === width ? Math.max(whole, clientHeight) : clientHeight
    width = clientWidth
    root.classList.toggle('typing', whole - clientHeight > least && document.activeElement?.matches(':read-write') === true)
  })
}
