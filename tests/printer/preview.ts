import { isPaperKind, printOn } from './paper.ts'
import { simulatePrinter } from './printer.ts'

/**
 * `?printer=58` in the URL simulates a receipt printer, and shows its paper in the corner; `80` is a wider one, `58*30` and
 * `58*40` print labels. A tap removes the paper.
 */
const requestedKind = new URLSearchParams(location.search).get('printer')

if (requestedKind) {
  const kind = isPaperKind(requestedKind) ? requestedKind : 58
  const printer = simulatePrinter()
  const paper = document.createElement('div')
  paper.style.cssText = 'position: fixed; right: 8px; bottom: 8px; max-height: 95vh; overflow: auto; z-index: 9999; box-shadow: 0 0 8px #0004'
  paper.onclick = () => paper.remove()
  let shownWrites = 0
  setInterval(() => {
    if (printer.writes.length === shownWrites) return
    shownWrites = printer.writes.length
    paper.innerHTML = printOn(kind, Uint8Array.from(printer.writes.flatMap(({ bytes }) => bytes))).svg
    document.body.append(paper)
  }, 300)
}
