import type { Product } from '#model/goods.ts'
import { drawQrCode, loadPicture, drawToDataUrl, setFont, wrapText, type Pen } from '#src/device/drawing.ts'
import { changeTwoDecimal } from '#src/utils/numbers.ts'
import { asWritten } from '#src/utils/txt.ts'

type PromotedGoods = Pick<Product, 'ProductName' | 'Spec' | 'Introduce'> & { SalePrice?: number }

const [width, margin] = [375, 16]
/** A taller picture is made smaller, so that the text below it stays visible. */
const maxPictureHeight = 667
const qrCodeSize = 94
const [ground, band, ink, label, money] = ['#fff', '#ecf1f5', '#1c2b2a', '#757575', '#c8431a']

/** Returns the y position of the next line. A long value takes several lines. */
const drawCaptionAndValue = (
  pen: Pen,
  y: number,
  caption: string,
  value: string,
  { size = 15, weight = 600 as 400 | 600, colour = ink, height = 22 } = {},
) => {
  setFont(pen, 14)
  pen.fillStyle = label
  pen.fillText(caption, margin, y)
  const left = margin + pen.measureText(caption).width
  setFont(pen, size, weight)
  pen.fillStyle = colour
  const lines = wrapText(pen, value, width - margin - left)
  for (const [index, line] of lines.entries()) pen.fillText(line, left, y + height * index)
  return y + height * Math.max(lines.length, 1)
}

const writeIntroduction = (pen: Pen, y: number, text: string): number => {
  setFont(pen, 14)
  pen.fillStyle = label
  const lines = text.split('\n').flatMap((part, index) => wrapText(pen, part, width - 2 * margin, index ? '' : asWritten('货品介绍: ')))
  for (const [index, line] of lines.entries()) pen.fillText(line, margin, y + 20 * index)
  return y + 20 * lines.length
}

/**
 * Draws a poster of a product, with a QR code that opens its promotion. The text is Chinese, like everything for customers.
 * Returns nothing if the picture can't be loaded.
 */
export const drawPoster = async ({ ProductName, Spec, Introduce, SalePrice = 0 }: PromotedGoods, pictureUrl: string, link: string) => {
  const [picture, qrCode] = await Promise.all([loadPicture(pictureUrl), drawQrCode(link).then(loadPicture)])
  if (!picture || !qrCode) return undefined
  const scale = Math.min(width / picture.width, maxPictureHeight / picture.height)
  const [drawnWidth, drawnHeight] = [picture.width * scale, picture.height * scale]
  const top = Math.max(drawnHeight, qrCodeSize + margin)
  return drawToDataUrl(width, pen => {
    pen.fillStyle = ground
    pen.fillRect(0, 0, width, 1e5)
    pen.drawImage(picture, (width - drawnWidth) / 2, 0, drawnWidth, drawnHeight)
    pen.drawImage(qrCode, width - margin - qrCodeSize, top - qrCodeSize, qrCodeSize, qrCodeSize)

    const draw = () => {
      let y = drawCaptionAndValue(pen, top + 28, asWritten('品名: '), ProductName)
      y = drawCaptionAndValue(pen, y, asWritten('规格: '), Spec)
      return drawCaptionAndValue(pen, y + 2, asWritten('售价: '), `￥${changeTwoDecimal(SalePrice)}`, { size: 18, colour: money })
    }
    const end = draw() - 4
    pen.fillStyle = band
    pen.fillRect(0, top, width, end - top)
    draw()
    return writeIntroduction(pen, end + 28, Introduce || asWritten('暂无介绍'))
  })
}
