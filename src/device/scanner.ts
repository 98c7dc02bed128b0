import ScannerView from '#src/device/ScannerView.vue'
import { showOverlay } from '#src/device/overlay.ts'

export interface ScannedCode {
  result: string
  /** Such as "EAN_13" or "QR_CODE". */
  scanType: string
}

export interface Scanner {
  /** Reads a code with the camera; `undefined` if the user cancels or the camera can't be used. */
  scan(): Promise<ScannedCode | undefined>
}

let open = false
let close = () => {}

/** Closes the camera when a hand scanner has read a code meanwhile: the page handles that code. */
export const closeScanner = () => close()

export const scanner: Scanner = {
  async scan() {
    // The second tap of an accidental double tap.
    if (open) return undefined
    open = true
    try {
      return await new Promise<ScannedCode | undefined>(resolve => { close = showOverlay<ScannedCode>(ScannerView, {}, resolve) })
    } finally {
      open = false
      close = () => {}
    }
  },
}
