import { randomInt } from 'node:crypto'
import { encode } from 'jpeg-js'

/** Each digit is five dots wide and seven high. A number is a row, and each of its bits a dot. */
const digitShapes: Record<string, readonly number[]> = {
  0: [14, 17, 17, 17, 17, 17, 14],
  1: [4, 12, 4, 4, 4, 4, 14],
  2: [14, 17, 1, 2, 4, 8, 31],
  3: [31, 2, 4, 2, 1, 17, 14],
  4: [2, 6, 10, 18, 31, 2, 2],
  5: [31, 16, 30, 1, 1, 17, 14],
  6: [6, 8, 16, 30, 17, 17, 14],
  7: [31, 1, 2, 4, 8, 8, 8],
  8: [14, 17, 17, 14, 17, 17, 14],
  9: [14, 17, 17, 15, 1, 2, 12],
}

const width = 120
const height = 44
const dotSize = 4

const isPartOfDigit = (digit: string, x: number, y: number) => {
  const row = digitShapes[digit]?.[Math.floor(y / dotSize)]
  const column = Math.floor(x / dotSize)
  return row !== undefined && column >= 0 && column < 5 && (row >> (4 - column)) % 2 === 1
}

/** Returns a Base64 JPEG. Each digit leans differently, so that programs can't read it easily. */
const drawCode = (code: string) => {
  const data = Buffer.alloc(width * height * 4, 255)
  const paint = (x: number, y: number, colour: readonly number[]) => data.set(colour, (y * width + x) * 4)
  const digits = [...code].map((digit, index) => ({
    digit,
    left: 10 + index * (width - 16) / code.length,
    top: 4 + Math.random() * 10,
    lean: (Math.random() - 0.5) * 0.5,
    colour: [Math.random() * 110, Math.random() * 110, 90 + Math.random() * 90],
  }))
  const wave = Math.random() * 6
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const bent = y + Math.sin(x / 9 + wave) * 1.6
      const shape = digits.find(({ digit, left, top, lean }) => isPartOfDigit(digit, x - left - (bent - height / 2) * lean, bent - top))
      if (shape) paint(x, y, shape.colour)
      else if (Math.random() < 0.06) paint(x, y, [150, 170, 200])
    }
  }
  return encode({ data, width, height }, 70).data.toString('base64')
}

interface ImageCode {
  code: string
  /** Base64 JPEG. */
  picture: string
}

const drawnCodes: ImageCode[] = []
const minDrawnCodes = 20
const maxDrawnCodes = 300
let nextDrawingTime = 0

/**
 * Normally draws a new image code. This takes 20 ms, in which the server can't do anything else. So if many callers ask at
 * the same time, it spends at most a tenth of its time on this, and the other callers get codes that were drawn before.
 */
export const createOrReuseImageCode = (): ImageCode => {
  const earlierCode = drawnCodes[randomInt(drawnCodes.length || 1)]
  if (earlierCode && drawnCodes.length >= minDrawnCodes && performance.now() < nextDrawingTime) return earlierCode
  const begun = performance.now()
  const code = String(randomInt(10_000)).padStart(4, '0')
  const picture = { code, picture: drawCode(code) }
  nextDrawingTime = performance.now() + 9 * (performance.now() - begun)
  if (drawnCodes.push(picture) > maxDrawnCodes) drawnCodes.shift()
  return picture
}
