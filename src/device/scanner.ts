import ScannerView from '#src/device/ScannerView.vue'
import { showOverlay } from '#src/device/overlay.ts'

export interface ScannedCode {
  result: string
  /** The kind of code, as "EAN_13" or "QR_CODE". */
  scanType: string
}

export interface Scanner {
  /** Reads a code with the camera; nothing when the person cancelled or the camera can't be used. */
  scan(): Promise<ScannedCode | undefined>
}

let open = false
let close = () => {}

/** A scanner in the hand was quicker: the page takes its code. */
export const closeScanner = () => close()

export const scanner: Scanner = {
  async scan() {
    // The second tap of a hurried hand.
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
