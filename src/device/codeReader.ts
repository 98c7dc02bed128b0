import type { BarcodeDetector as Detector } from 'barcode-detector/ponyfill'
import type { ScannedCode } from '#src/device/scanner.ts'
import { tryLoadChunk } from '#src/runtime/loadChunk.ts'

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
let cachedDetector: Detector | undefined

const setUpReader = async () => {
  const fetched = await tryLoadChunk(fetchReader)
  if (!fetched) return undefined
  const { BarcodeDetector, prepareZXingModule, wasmBinary } = fetched
  prepareZXingModule({ overrides: { wasmBinary } })
  return new BarcodeDetector()
}

/** The browser's own reader, or the library's where the browser has none or one that reads nothing. */
const findDetector = async () => {
  const own = globalThis.BarcodeDetector
  if (own && (await own.getSupportedFormats()).includes('ean_13')) return new own()
  return cachedDetector ??= await setUpReader()
}

/** Gives a function that finds the code nearest to the middle of a picture; nothing when the network doesn't bring it. */
export const createCodeReader = async () => {
  const detector = await findDetector()
  if (!detector) return undefined
  return async (picture: HTMLCanvasElement | HTMLVideoElement) => {
    const [wide, high] = picture instanceof HTMLVideoElement ? [picture.videoWidth, picture.videoHeight] : [picture.width, picture.height]
    const codes = await detector.detect(picture).catch((error: unknown) => {
      // The next scan begins with another one.
      cachedDetector = undefined
      throw error
    })
    const found = codes.map(({ rawValue, format, boundingBox: { x, y, width, height } }) => {
      const code: ScannedCode = { result: rawValue, scanType: format.toUpperCase() }
      /** From the middle of the picture to the middle of the code. */
      const offset = [x + width / 2 - wide / 2, y + height / 2 - high / 2] as const
      return { code, offset, length: Math.max(width, height) }
    })
    return found.sort((a, b) => Math.hypot(...a.offset) - Math.hypot(...b.offset))[0]
  }
}

type FindCode = NonNullable<Awaited<ReturnType<typeof createCodeReader>>>

/** Draws the part of a picture around a point, `zoom` times as large, but with no more than `longest` pixels on its longer side. */
const cropPicture = (
  picture: HTMLVideoElement | ImageBitmap, [x, y]: readonly [number, number], [width, height]: readonly [number, number],
  longest: number, zoom = 1,
) => {
  const scale = Math.min(zoom, longest / Math.max(width, height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const pen = canvas.getContext('2d', { willReadFrequently: true })
  if (!pen) return canvas
  // Bars can't be told from black beyond the edge of the picture.
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(picture, x - width / 2, y - height / 2, width, height, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** Small in a picture, one parcel number may read as another: what was found is read again, drawn larger. */
const readEnlarged = async (picture: HTMLVideoElement | ImageBitmap, middle: readonly [number, number], length: number, find: FindCode) =>
  (await find(cropPicture(picture, middle, [1.3 * length, 1.3 * length], 1400, 2)))?.code

/** Reads the code in a film's current picture. */
export const readVideoFrame = async (film: HTMLVideoElement, find: FindCode) => {
  const found = await find(film)
  return found && readEnlarged(film, [film.videoWidth / 2 + found.offset[0], film.videoHeight / 2 + found.offset[1]], found.length, find)
}

/**
 * Where a code is searched in a photo, in this order: the part of the photo's width and height around its middle, and the pixels to which
 * the longer side is reduced. A phone would need seconds to search all pixels of the whole photo.
 */
const searchAreas = [[1 / 2, 1200], [1, 1000], [1 / 3, 1400], [1, 1600]] as const

/** Reads the code in a photo, also a small one near its middle. */
export const readPhoto = async (file: Blob, find: FindCode) => {
  const photo = await createImageBitmap(file)
  const [x, y] = [photo.width / 2, photo.height / 2]
  try {
    for (const [part, longest] of searchAreas) {
      const picture = cropPicture(photo, [x, y], [photo.width * part, photo.height * part], longest)
      const found = await find(picture)
      if (!found) continue
      const scale = photo.width * part / picture.width
      const code = await readEnlarged(photo, [x + found.offset[0] * scale, y + found.offset[1] * scale], found.length * scale, find)
      if (code) return code
    }
    return undefined
  } finally {
    photo.close()
  }
}
