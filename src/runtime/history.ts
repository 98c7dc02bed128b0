/**
 * Keeps one entry of the browser's history for each open page, so that the browser's and the phone's back button
 * go one page back. Steps through the history end later than they are called: they wait for one another here.
 */
let lastStep = Promise.resolve()
let onArrived: (() => void) | undefined

const enqueue = (step: () => void | Promise<void>) => { lastStep = lastStep.then(step) }

const hashUrl = (url: string) => `#${url.startsWith('/') ? '' : '/'}${url}`

const currentDepth = (): number => history.state?.depth ?? 0

/**
 * Ends when the step has arrived: a second one meanwhile would lead too far, or out of the app. Where the browser takes none, what waits
 * for it goes on once `patience` ends.
 */
const go = (by: number, patience: number) => new Promise<void>(done => {
  const end = () => { onArrived = undefined; clearTimeout(late); done() }
  const late = setTimeout(end, patience)
  onArrived = end
  history.go(by)
})

export const browserHistory = {
  add: (depth: number, url: string) => enqueue(() => history.pushState({ depth }, '', hashUrl(url))),
  replace: (depth: number, url: string) => enqueue(() => history.replaceState(
    { depth, ...depth === 0 && history.state?.guard && { guard: true } },
    '',
    hashUrl(url),
  )),
  step: (by: number) => {
    if (by === 0) return
    // Links that were followed inside a page's frame have entries of their own on the way: of a step to one of these nothing tells.
    const mayEndEarly = frames.length > 0
    enqueue(async () => {
      const depth = currentDepth() + by
      do await go(depth - currentDepth(), mayEndEarly ? 500 : 10_000)
      while (mayEndEarly && currentDepth() !== depth)
    })
  },
  /** Puts a second entry above the first page's own, so that one step back stays within the app. */
  guard: (url: string) => enqueue(() => {
    if (!history.state?.guard) history.pushState({ depth: 0, guard: true }, '', hashUrl(url))
  }),
  /** Tells of the steps that the person took; `depth` is missing when an address was typed or followed. */
  listen: (moved: (depth: number | undefined, guard: boolean) => void) => {
    addEventListener('popstate', ({ state }) => {
      if (onArrived) onArrived()
      else moved(state?.depth, state?.guard === true)
    })
  },
}
