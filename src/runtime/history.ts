/**
 * Each open page has one entry in the browser's history, so that the back buttons of browser and phone go back by one page.
 * The browser takes its steps later than they are called, so each step waits for the last one.
 */
let lastStep = Promise.resolve()
let onArrived: (() => void) | undefined

const enqueueStep = (step: () => void | Promise<void>) => { lastStep = lastStep.then(step) }

const hashUrl = (url: string) => `#${url.startsWith('/') ? '' : '/'}${url}`

const currentDepth = (): number => history.state?.depth ?? 0

/**
 * Resolves when the browser has taken the step: another step before that would lead too far, or out of the app. If the
 * browser ignores the step, the next one may start after `timeout` milliseconds.
 */
const goInHistoryAndWait = (steps: number, timeout: number) => new Promise<void>(done => {
  const end = () => { onArrived = undefined; clearTimeout(timer); done() }
  const timer = setTimeout(end, timeout)
  onArrived = end
  history.go(steps)
})

export const browserHistory = {
  add: (depth: number, url: string) => enqueueStep(() => history.pushState({ depth }, '', hashUrl(url))),
  replace: (depth: number, url: string) => enqueueStep(() => history.replaceState(
    { depth, ...depth === 0 && history.state?.guard && { guard: true } },
    '',
    hashUrl(url),
  )),
  step: (by: number) => {
    if (by === 0) return
    // Links that were followed inside an `iframe` of a page have history entries of their own. The browser sends no event
    // for a step to such an entry, so wait only briefly and step again.
    const mayEndEarly = frames.length > 0
    enqueueStep(async () => {
      const depth = currentDepth() + by
      do await goInHistoryAndWait(depth - currentDepth(), mayEndEarly ? 500 : 10_000)
      while (mayEndEarly && currentDepth() !== depth)
    })
  },
  /** Adds a second entry for the first page, so that one step back doesn't leave the app. */
  guard: (url: string) => enqueueStep(() => {
    if (!history.state?.guard) history.pushState({ depth: 0, guard: true }, '', hashUrl(url))
  }),
  /** Reports the steps that the user takes. `depth` is missing if they typed a URL or followed a link. */
  listen: (moved: (depth: number | undefined, guard: boolean) => void) => {
    addEventListener('popstate', ({ state }) => {
      if (onArrived) onArrived()
      else moved(state?.depth, state?.guard === true)
    })
  },
}
