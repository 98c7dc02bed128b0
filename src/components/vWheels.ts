const item = '.van-picker-column__item'

/** The keyboard reaches only the chosen entry of each wheel. Screen readers say that it is chosen. */
const markChosenEntries = (wheels: HTMLElement) => {
  for (const entry of wheels.querySelectorAll<HTMLElement>(item)) {
    const isChosen = entry.matches(`${item}--selected`)
    entry.tabIndex = isChosen ? 0 : -1
    entry.ariaPressed = String(isChosen)
  }
}

/** How many pixels a mouse wheel or trackpad has to scroll to move on by one entry. */
const minWheelTurn = 40

/**
 * Stops turning wheels at the entry in their middle, not at the one where they would have come to rest. A simulated touch
 * does this, as a finger would.
 */
export const stopWheels = (wheels: HTMLElement) => {
  const touch = (kind: string) => Object.assign(new Event(kind), { touches: [{ clientX: 0, clientY: 0 }], changedTouches: [] })
  for (const wheel of wheels.querySelectorAll('.van-picker-column')) {
    wheel.dispatchEvent(touch('touchstart'))
    wheel.dispatchEvent(touch('touchend'))
  }
}

/**
 * The wheels for choosing a date can only be turned by a finger. This adds the arrow keys and the mouse wheel: they tap the
 * entry beside the chosen one.
 */
export const vWheels = {
  mounted: (wheels: HTMLElement) => {
    const tapNeighbour = (target: EventTarget | null, direction: number) => {
      const chosen = target instanceof Element ? target.closest('.van-picker-column')?.querySelector(`${item}--selected`) : undefined
      const next = direction > 0 ? chosen?.nextElementSibling : chosen?.previousElementSibling
      if (!(next instanceof HTMLElement)) return
      next.click()
      next.focus({ preventScroll: true })
    }
    let scrolledDistance = 0
    wheels.addEventListener('wheel', event => {
      event.preventDefault()
      scrolledDistance += event.deltaY
      if (Math.abs(scrolledDistance) < minWheelTurn) return
      tapNeighbour(event.target, scrolledDistance)
      scrolledDistance = 0
    }, { passive: false })
    wheels.addEventListener('keydown', event => {
      const direction = { ArrowUp: -1, ArrowDown: 1 }[event.key]
      if (!direction) return
      event.preventDefault()
      tapNeighbour(event.target, direction)
    })
    markChosenEntries(wheels)
  },
  updated: markChosenEntries,
}
