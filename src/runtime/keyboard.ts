/** Some phones lay their keyboard over the page: `--keyboard` is the height that it covers, so that what stands at the foot can rise above it. */
export const followKeyboard = () => {
  const screen = window.visualViewport
  screen?.addEventListener('resize', () => {
    const covered = document.documentElement.clientHeight - screen.height * screen.scale
    // Less than this is a browser's own bar.
    document.documentElement.style.setProperty('--keyboard', `${covered > 100 ? Math.round(covered) : 0}px`)
  })
}
