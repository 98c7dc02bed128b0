import { toDataURL } from 'qrcode'
import { isRightToLeft, keepSizesLeftToRight } from '#model/textNormalization.ts'
import { truncateAtWord } from '#model/truncateAtWord.ts'
import { device } from '#src/device/device.ts'
import { txt } from '#src/utils/txt.ts'

/** Draws in px of a page, as the canvas does. */
export type Pen = CanvasRenderingContext2D

export const setFont = (pen: Pen, size: number, weight: 400 | 600 = 400) => {
  pen.font = `${weight} ${size}px ${getComputedStyle(document.body).fontFamily}`
}

/** A Uyghur text is read from right to left, as are all its lines: else its figures would be torn from their units. */
export const withTextDirection = (line: string, text = line) => {
  const whole = keepSizesLeftToRight(line, text)
  return isRightToLeft(text) ? `\u2067${whole}\u2069` : whole
}

/**
 * The lines over which a text runs; they break between any two Chinese characters, and between words.
 * Its caption stands before the first.
 */
export const wrapText = (pen: Pen, text: string, width: number, caption = '') => {
  const lines: string[] = []
  let rest = [...caption + text]
  const fits = (count: number) => pen.measureText(rest.slice(0, count).join('')).width <= width
  while (rest.length) {
    let [taken, tooMany] = [1, rest.length + 1]
    while (tooMany - taken > 1) {
      const middle = (taken + tooMany) >> 1
      if (fits(middle)) taken = middle
      else tooMany = middle
    }
    // No line begins with a mark that closes what stands before it: that letter goes along.
    while (taken > 1 && /[，。、；：？！）》」”’,.;:?!)]/.test(rest[taken] ?? '')) taken--
    const line = truncateAtWord(rest.join(''), taken)
    lines.push(line)
    rest = [...rest.join('').slice(line.length).trimStart()]
  }
  return lines.map((line, index) => index ? withTextDirection(line, text) : caption + withTextDirection(line.slice(caption.length), text))
}

export const fillRoundRect = (pen: Pen, x: number, y: number, width: number, height: number, radius: number, colour = '#fff') => {
  pen.fillStyle = colour
  pen.beginPath()
  pen.roundRect(x, y, width, height, radius)
  pen.fill()
}

/** Brings a picture, from the web or the phone, so that it can be drawn; nothing when it can't be had. */
export const loadPicture = async (address: string) => {
  const file = await device.pictures.read(address)
  return file && createImageBitmap(file).catch(() => undefined)
}

/** Fills a frame with a picture; what stands out on two sides is cut off. */
export const drawPicture = (pen: Pen, picture: ImageBitmap, x: number, y: number, width: number, height: number, radius = 0) => {
  const scale = Math.max(width / picture.width, height / picture.height)
  const [cutWidth, cutHeight] = [width / scale, height / scale]
  pen.save()
  pen.beginPath()
  pen.roundRect(x, y, width, height, radius)
  pen.clip()
  pen.drawImage(picture, (picture.width - cutWidth) / 2, (picture.height - cutHeight) / 2, cutWidth, cutHeight, x, y, width, height)
  pen.restore()
}

/** What every phone can draw; a picture beyond it stays empty. */
const maxPixels = 2 ** 24
const maxSide = 2 ** 14

/**
 * Makes a picture that is as high as what stands on it: `draw` answers that height. It runs twice, since the first time
 * only measures. Answers the picture's path; nothing when it can't be made.
 */
export const makePicture = (width: number, draw: (pen: Pen) => number) => {
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d')
  if (!pen) return undefined
  const height = draw(pen)
  const scale = Math.min(devicePixelRatio, Math.sqrt(maxPixels / (width * height)), maxSide / height)
  canvas.width = Math.floor(width * scale)
  canvas.height = Math.floor(height * scale)
  pen.scale(scale, scale)
  draw(pen)
  const path = canvas.toDataURL('image/jpeg', 0.92)
  return path.startsWith('data:image/') ? path : undefined
}

const save = async (path: string, name: string) => {
  const { permissions, pictures } = device
  const isSaved = await pictures.save(path, name)
  if (isSaved !== false || await permissions.request('album')) return isSaved
  await permissions.openSettings()
  return await permissions.request('album') && pictures.save(path, name)
}

/**
 * Saves a picture into the phone's album, and answers what there is to tell of it: nothing where the person keeps it himself. Where the
 * phone forbids it, its settings open, and it is tried once more.
 */
export const saveToAlbum = async (path: string, name: string) => {
  const isSaved = await save(path, name)
  return isSaved === undefined ? undefined : isSaved ? txt('保存成功') : txt('保存失败')
}

/** A QR code with its white border, as the path of a picture. */
export const drawQrCode = (text: string) => toDataURL(text, { width: 600, margin: 2 })
