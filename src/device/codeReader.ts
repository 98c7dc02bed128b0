import type { BarcodeDetector as Detector } from 'barcode-detector/ponyfill'
import type { ScannedCode } from '#src/device/scanner.ts'
import { tryLoadChunk } from '#src/runtime/loadChunk.ts'

declare global {
  var BarcodeDetector: typeof Detector | undefined
}

const fetchDetectorLibrary = async () => {
  const [library, { default: address }] = await Promise.all([
    import('barcode-detector/ponyfill'),
    import('zxing-wasm/reader/zxing_reader.wasm?url'),
  ])
  return { ...library, wasmBinary: await (await fetch(address)).arrayBuffer() }
}

/** The reader of the library. It is kept for the next scan, since each new one takes 3 MB that the page never gives back. */
let cachedDetector: Detector | undefined

const createLibraryDetector = async () => {
  const fetched = await tryLoadChunk(fetchDetectorLibrary)
  if (!fetched) return undefined
  const { BarcodeDetector, prepareZXingModule, wasmBinary } = fetched
  prepareZXingModule({ overrides: { wasmBinary } })
  return new BarcodeDetector()
}

/** The browser's own reader. If the browser has none, or one that supports no product codes, the library's. */
const findDetector = async () => {
  const own = globalThis.BarcodeDetector
  if (own && (await own.getSupportedFormats()).includes('ean_13')) return new own()
  return cachedDetector ??= await createLibraryDetector()
}

/** Resolves to a function that finds the code nearest to the middle of a picture; to `undefined` if the network fails. */
export const createCodeReader = async () => {
  const detector = await findDetector()
  if (!detector) return undefined
  return async (picture: HTMLCanvasElement) => {
    const codes = await detector.detect(picture).catch((error: unknown) => {
      // A reader that has failed is not used again: the next scan creates a new one.
      cachedDetector = undefined
      throw error
    })
    const found = codes.map(({ rawValue, format, boundingBox: { x, y, width, height } }) => {
      const code: ScannedCode = { result: rawValue, scanType: format.toUpperCase() }
      /** Distance from the middle of the picture to the middle of the code. */
      const offset = [x + width / 2 - picture.width / 2, y + height / 2 - picture.height / 2] as const
      return { code, offset, length: Math.max(width, height) }
    })
    return found.sort((a, b) => Math.hypot(...a.offset) - Math.hypot(...b.offset))[0]
  }
}

type FindCode = NonNullable<Awaited<ReturnType<typeof createCodeReader>>>

/** Draws the part of a picture around a point, enlarged by `zoom`, but with at most `longest` pixels on its longer side. */
const cropPicture = (
  picture: HTMLCanvasElement | ImageBitmap, [x, y]: readonly [number, number], [width, height]: readonly [number, number],
  longest: number, zoom = 1,
) => {
  const scale = Math.min(zoom, longest / Math.max(width, height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const pen = canvas.getContext('2d', { willReadFrequently: true })
  if (!pen) return canvas
  // Beyond the picture's edge the canvas would stay black, and a code's bars could not be told from it. So paint it white first.
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.imageSmoothingQuality = 'high'
  // Draw the whole picture and let the canvas cut it: iPhones draw nothing if the requested part reaches beyond the edge of a photo.
  pen.scale(scale, scale)
  pen.drawImage(picture, width / 2 - x, height / 2 - y)
  return canvas
}

/**
 * Finds the code in `picture`, which shows the middle of `source` reduced by `scale`. Then enlarges the code and reads it again:
 * a parcel number that is small in the picture may be read as another number. QR codes correct such errors themselves, and in a
 * grainy picture a second reading would miss some.
 */
const readCode = async (picture: HTMLCanvasElement, source: HTMLCanvasElement | ImageBitmap, scale: number, find: FindCode) => {
  const found = await find(picture)
  if (!found || found.code.scanType === 'QR_CODE') return found?.code
  const middle = [source.width / 2 + found.offset[0] / scale, source.height / 2 + found.offset[1] / scale] as const
  const length = 1.3 * found.length / scale
  return (await find(cropPicture(source, middle, [length, length], 1400, 2)))?.code
}

/** Reads the code in the current picture of the camera. `canvas` holds this picture, since the video goes on during the reading. */
export const readCodeInVideoFrame = (video: HTMLVideoElement, canvas: HTMLCanvasElement, find: FindCode) => {
  canvas.width = video.videoWidth
  canvas.height = video.videoHeight
  canvas.getContext('2d', { willReadFrequently: true })?.drawImage(video, 0, 0)
  return readCode(canvas, canvas, 1, find)
}

/**
 * Parts of a photo in which a code is searched, in this order. The first number is the part of the photo's width and height
 * around its middle, the second one the pixels to which its longer side is reduced. A phone would need seconds to search the
 * whole photo in full size.
 */
const searchAreas = [[1 / 2, 1200], [1, 1000], [1 / 3, 1400], [1, 1600]] as const

/** Reads the code in a photo. A small code is also found, if it is near the middle. */
export const readCodeInPhoto = async (file: Blob, find: FindCode) => {
  const photo = await createImageBitmap(file)
  const middle = [photo.width / 2, photo.height / 2] as const
  try {
    for (const [part, longest] of searchAreas) {
      const picture = cropPicture(photo, middle, [photo.width * part, photo.height * part], longest)
      const code = await readCode(picture, photo, picture.width / (photo.width * part), find)
      if (code) return code
    }
    return undefined
  } finally {
    photo.close()
  }
}
