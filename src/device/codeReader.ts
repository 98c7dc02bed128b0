import type { BarcodeDetector as Detector } from 'barcode-detector/ponyfill'
import type { Code } from '#src/device/scanner.ts'
import { bring } from '#src/runtime/bring.ts'

declare global {
  var BarcodeDetector: typeof Detector | undefined
}

const fetchReader = async () => {
  const [library, { default: address }] = await Promise.all([
    import('barcode-detector/ponyfill'),
    import('zxing-wasm/reader/zxing_reader.wasm?url'),
  ])
  return { ...library, wasmBinary: await (await fetch(address)).arrayBuffer() }
}

/** The library's reader. Each one that is set up takes 3 MB, which the page never gives back. */
let kept: Detector | undefined

const setUpReader = async () => {
  const fetched = await bring(fetchReader)
  if (!fetched) return undefined
  const { BarcodeDetector, prepareZXingModule, wasmBinary } = fetched
  prepareZXingModule({ overrides: { wasmBinary } })
  return new BarcodeDetector()
}

/** The browser's own reader, or the library's where the browser has none or one that reads nothing. */
const findDetector = async () => {
  const own = globalThis.BarcodeDetector
  if (own && (await own.getSupportedFormats()).includes('ean_13')) return new own()
  return kept ??= await setUpReader()
}

/** Gives a function that reads the code nearest to the middle of a film's current picture; nothing when the network doesn't bring it. */
export const createCodeReader = async () => {
  const detector = await findDetector()
  if (!detector) return undefined
  return async (film: HTMLVideoElement): Promise<Code | undefined> => {
    const offset = ({ boundingBox: { x, y, width, height } }: { boundingBox: DOMRectReadOnly }) =>
      Math.hypot(x + width / 2 - film.videoWidth / 2, y + height / 2 - film.videoHeight / 2)
    const codes = await detector.detect(film).catch((error: unknown) => {
      // The next scan begins with another one.
      kept = undefined
      throw error
    })
    const [code] = codes.sort((a, b) => offset(a) - offset(b))
    return code && { result: code.rawValue, scanType: code.format.toUpperCase() }
  }
}
