/**
 * Keeps one entry of the browser's history for each open page, so that the browser's and the phone's back button
 * go one page back. Steps through the history end later than they are called: they wait for one another here.
 */
let turn = Promise.resolve()
let arrived: (() => void) | undefined

const inTurn = (step: () => void | Promise<void>) => { turn = turn.then(step) }

const address = (url: string) => `#${url.startsWith('/') ? '' : '/'}${url}`

const currentDepth = (): number => history.state?.depth ?? 0

/**
 * Ends when the step has arrived: a second one meanwhile would lead too far, or out of the app. Where the browser takes none, what waits
 * for it goes on once `patience` ends.
 */
const go = (by: number, patience: number) => new Promise<void>(done => {
  const end = () => { arrived = undefined; clearTimeout(late); done() }
  const late = setTimeout(end, patience)
  arrived = end
  history.go(by)
})

export const browserHistory = {
  add: (depth: number, url: string) => inTurn(() => history.pushState({ depth }, '', address(url))),
  replace: (depth: number, url: string) => inTurn(() => history.replaceState(
    { depth, ...depth === 0 && history.state?.guard && { guard: true } },
    '',
    address(url),
  )),
  step: (by: number) => {
    if (by === 0) return
    // Links that were followed inside a page's frame have entries of their own on the way: of a step to one of these nothing tells.
    const mayEndEarly = frames.length > 0
    inTurn(async () => {
      const depth = currentDepth() + by
      do await go(depth - currentDepth(), mayEndEarly ? 500 : 10_000)
      while (mayEndEarly && currentDepth() !== depth)
    })
  },
  /** Puts a second entry above the first page's own, so that one step back stays within the app. */
  guard: (url: string) => inTurn(() => {
    if (!history.state?.guard) history.pushState({ depth: 0, guard: true }, '', address(url))
  }),
  /** Tells of the steps that the person took; `depth` is missing when an address was typed or followed. */
  listen: (moved: (depth: number | undefined, guard: boolean) => void) => {
    addEventListener('popstate', ({ state }) => {
      if (arrived) arrived()
      else moved(state?.depth, state?.guard === true)
    })
  },
}
