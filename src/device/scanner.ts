import { createApp } from 'vue'
import ScannerView from '#src/device/ScannerView.vue'
import { coverPage } from '#src/runtime/covers.ts'

export interface Code {
  result: string
  /** The kind of code, as "EAN_13" or "QR_CODE". */
  scanType: string
}

export interface Scanner {
  /** Reads a code with the camera; nothing when the person cancelled or the camera can't be used. */
  scan(): Promise<Code | undefined>
}

let open = false
let close = () => {}

/** A scanner in the hand was quicker: the page takes its code. */
export const endScan = () => close()

export const scanner: Scanner = {
  async scan() {
    // The second tap of a hurried hand.
    if (open) return undefined
    open = true
    try {
      return await new Promise<Code | undefined>(resolve => {
        const place = document.body.appendChild(document.createElement('div'))
        const end = (code?: Code) => {
          uncover()
          view.unmount()
          place.remove()
          resolve(code)
        }
        const uncover = coverPage(end, 'open')
        close = end
        const view = createApp(ScannerView, { onEnd: end })
        view.mount(place)
      })
    } finally {
      open = false
      close = () => {}
    }
  },
}
