import { printOn, type PaperWidth } from './paper.ts'
import { plugInPrinter } from './printer.ts'

/** `?printer=58` or `?printer=80` in the address: a printer stands beside the app and shows its paper in the corner. A tap puts the paper away. */
const asked = new URLSearchParams(location.search).get('printer')

if (asked) {
  const width: PaperWidth = asked === '80' ? 80 : 58
  const printer = plugInPrinter()
  const paper = document.createElement('div')
  paper.style.cssText = 'position: fixed; right: 8px; bottom: 8px; max-height: 95vh; overflow: auto; z-index: 9999; box-shadow: 0 0 8px #0004'
  paper.onclick = () => paper.remove()
  let shown = 0
  setInterval(() => {
    if (printer.writes.length === shown) return
    shown = printer.writes.length
    paper.innerHTML = printOn(width, Uint8Array.from(printer.writes.flatMap(({ bytes }) => bytes))).svg
    document.body.append(paper)
  }, 300)
}
