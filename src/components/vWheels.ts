const item = '.van-picker-column__item'

/** Only the chosen entry of each wheel is a stop for the keyboard, and is told as chosen. */
const markChosen = (wheels: HTMLElement) => {
  for (const entry of wheels.querySelectorAll<HTMLElement>(item)) {
    const isChosen = entry.matches(`${item}--selected`)
    entry.tabIndex = isChosen ? 0 : -1
    entry.ariaPressed = String(isChosen)
  }
}

/** How far a mouse or two fingers turn for one entry. */
const minWheelTurn = 40

/**
 * Wheels that still turn stop as beneath a finger: at the entry that is in their middle, not at the one to which they were on their way.
 */
export const stopWheels = (wheels: HTMLElement) => {
  const touch = (kind: string) => Object.assign(new Event(kind), { touches: [{ clientX: 0, clientY: 0 }], changedTouches: [] })
  for (const wheel of wheels.querySelectorAll('.van-picker-column')) {
    wheel.dispatchEvent(touch('touchstart'))
    wheel.dispatchEvent(touch('touchend'))
  }
}

/** The wheels of a date turn by themselves for fingers alone: the arrow keys and the mouse tap the entry beside the chosen one. */
export const vWheels = {
  mounted: (wheels: HTMLElement) => {
    const tapNeighbour = (target: EventTarget | null, way: number) => {
      const chosen = target instanceof Element ? target.closest('.van-picker-column')?.querySelector(`${item}--selected`) : undefined
      const next = way > 0 ? chosen?.nextElementSibling : chosen?.previousElementSibling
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
      const way = { ArrowUp: -1, ArrowDown: 1 }[event.key]
      if (!way) return
      event.preventDefault()
      tapNeighbour(event.target, way)
    })
    markChosen(wheels)
  },
  updated: markChosen,
}
