import { toDataURL } from 'qrcode'
import { isRightToLeft, addDirectionMarks } from '#model/textNormalization.ts'
import { truncateAtWord } from '#model/truncateAtWord.ts'
import { device } from '#src/device/device.ts'
import { txt } from '#src/utils/txt.ts'

/** Positions and sizes are in CSS pixels, whatever resolution the picture has. */
export type Pen = CanvasRenderingContext2D

export const setFont = (pen: Pen, size: number, weight: 400 | 600 = 400) => {
  pen.font = `${weight} ${size}px ${getComputedStyle(document.body).fontFamily}`
}

/**
 * Makes a line of Uyghur text run from right to left, even if the line itself has no Uyghur letters. Otherwise numbers would be
 * separated from their units.
 */
export const withTextDirection = (line: string, text = line) => {
  const whole = addDirectionMarks(line, text)
  return isRightToLeft(text) ? `\u2067${whole}\u2069` : whole
}

/** Breaks a text into lines, between any two Chinese characters and between words. The first line begins with `firstLinePrefix`. */
export const wrapText = (pen: Pen, text: string, width: number, firstLinePrefix = '') => {
  const lines: string[] = []
  let rest = [...firstLinePrefix + text]
  const fits = (count: number) => pen.measureText(rest.slice(0, count).join('')).width <= width
  while (rest.length) {
    let [taken, tooMany] = [1, rest.length + 1]
    while (tooMany - taken > 1) {
      const middle = (taken + tooMany) >> 1
      if (fits(middle)) taken = middle
      else tooMany = middle
    }
    // A line must not begin with a closing punctuation mark, so the character before the mark moves to the next line too.
    while (taken > 1 && /[，。、；：？！）》」”’,.;:?!)]/.test(rest[taken] ?? '')) taken--
    const line = truncateAtWord(rest.join(''), taken)
    lines.push(line)
    rest = [...rest.join('').slice(line.length).trimStart()]
  }
  return lines.map((line, index) => index
    ? withTextDirection(line, text)
    : firstLinePrefix + withTextDirection(line.slice(firstLinePrefix.length), text))
}

export const fillRoundRect = (pen: Pen, x: number, y: number, width: number, height: number, radius: number, colour = '#fff') => {
  pen.fillStyle = colour
  pen.beginPath()
  pen.roundRect(x, y, width, height, radius)
  pen.fill()
}

/** Loads a picture from the web or the phone; `undefined` if that fails. */
export const loadPicture = async (address: string) => {
  const file = await device.pictures.read(address)
  return file && createImageBitmap(file).catch(() => undefined)
}

/** Fills the rectangle with the picture. What is too wide or too high is cut off. */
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

/** Every phone can draw a picture of this size. On some phones a larger one would stay empty. */
const maxPixels = 2 ** 24
const maxSide = 2 ** 14

/**
 * Draws a picture that is as high as its content. `draw` returns that height; it runs twice, first only to measure. The
 * result is the picture's URL, or `undefined` if the phone can't draw it.
 */
export const drawToDataUrl = (width: number, draw: (pen: Pen) => number) => {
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

const savePictureWithPermission = async (path: string, name: string) => {
  const { permissions, pictures } = device
  const isSaved = await pictures.save(path, name)
  if (isSaved !== false || await permissions.request('album')) return isSaved
  await permissions.openSettings()
  return await permissions.request('album') && pictures.save(path, name)
}

/**
 * Saves a picture in the phone's album, and resolves to the text of a notice, or to `undefined` if the user has to save
 * the picture by hand. If the phone forbids it, its settings open, and then this tries again.
 */
export const saveToAlbum = async (path: string, name: string) => {
  const isSaved = await savePictureWithPermission(path, name)
  return isSaved === undefined ? undefined : isSaved ? txt('保存成功') : txt('保存失败')
}

/** Resolves to the URL of a picture with the QR code and its white border. */
export const drawQrCode = (text: string) => toDataURL(text, { width: 600, margin: 2 })
