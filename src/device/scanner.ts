import ScannerView from '#src/device/ScannerView.vue'
import { drawOver } from '#src/device/overlay.ts'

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
      return await new Promise<Code | undefined>(resolve => { close = drawOver<Code>(ScannerView, {}, resolve) })
    } finally {
      open = false
      close = () => {}
    }
  },
}
