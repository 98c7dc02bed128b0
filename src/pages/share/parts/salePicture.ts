/*
 * Draws a sale as a picture of stacked cards: head rows, products, optional card and points rows,
 * and totals. Each card function draws at a given `top` and returns its height, from which
 * `drawSalePicture` works out where the next card starts. Product pictures are loaded beforehand,
 * because the drawing itself doesn't wait for anything.
 */
import type { SaleSlip } from '#model/sales.ts'
import { formatTotalQuantity, headRows, totalRows, type SlipRow } from '#src/app/document/sale/saleSlip.ts'
import { chineseTxt } from '#src/app/language.ts'
import { pictureUrl } from '#src/components/pictureUrl.ts'
import { drawPicture, fillRoundRect, withTextDirection, loadPicture, drawToDataUrl, setFont, wrapText, type Pen } from '#src/device/drawing.ts'
import { changeTwoDecimal, formatNumber } from '#src/utils/numbers.ts'
import { asWritten } from '#src/utils/txt.ts'

const [width, margin, cardWidth, radius, padding] = [375, 7.5, 360, 8, 20]
/**
 * The text edges inside a card: 27.5 and 347.5, which leaves 320 for a row.
 */
const [left, right] = [margin + padding, margin + cardWidth - padding]
const [ground, line, frame, ink] = ['#ecf1f5', '#e1e1e1', '#ddd', '#000']
const rowHeight = 44

/** With `align` "right", the text ends at `x`. If it is wider than `maxWidth`, its letters are drawn narrower. */
const drawText = (pen: Pen, text: string, x: number, y: number, { align = 'left', maxWidth }: { align?: CanvasTextAlign, maxWidth?: number } = {}) => {
  pen.fillStyle = ink
  pen.textAlign = align
  pen.fillText(withTextDirection(text), x, y, maxWidth)
}

const drawDivider = (pen: Pen, y: number) => {
  pen.fillStyle = line
  pen.fillRect(0, y, width, 1)
}

/** Draws labels with their values. Returns the height of the card. */
const drawAndMeasureRowCard = (pen: Pen, top: number, rows: readonly SlipRow[]) => {
  const height = rowHeight * rows.length
  fillRoundRect(pen, margin, top, cardWidth, height, radius)
  setFont(pen, 14)
  for (const [index, { label, value }] of rows.entries()) {
    const y = top + index * rowHeight
    // The first row needs no divider. Half a unit up, the line of height 1 is centred on the
    // border between two rows.
    if (index) drawDivider(pen, y - 0.5)
    const caption = chineseTxt(label)
    drawText(pen, caption, left, y + 30)
    // The value gets what the label leaves, less a gap of 12: beside a label 56 wide, that is 320
    // - 56 - 12 = 252. The label must be measured in the font it is drawn in.
    drawText(pen, String(value), right, y + 30, { align: 'right', maxWidth: right - left - pen.measureText(caption).width - 12 })
  }
  return height
}

const words = asWritten({ goods: '选择货品', total: '总计金额', price: '单价', count: '数量', spec: '规格', amount: '金额' })

/** Wraps the name and the size of a product, and measures the height of its row. */
const measureLine = (pen: Pen, { ProductName, Spec }: SaleSlip['SaleOrderProducts'][number]) => {
  // The font has to be set before wrapping, and to the size used for drawing later, or the lines
  // would break at the wrong places.
  setFont(pen, 15)
  const name = wrapText(pen, ProductName, 200)
  setFont(pen, 13)
  const spec = wrapText(pen, Spec ?? '', 115, `${words.spec}：`)
  // One line each for name and size makes 72. Two lines of name and three of size make 72 + 19 +
  // 34 = 125.
  return { name, spec, height: 72 + 19 * (name.length - 1) + 17 * (spec.length - 1) }
}

const drawAndMeasureGoodsCard = (pen: Pen, top: number, slip: SaleSlip, pictures: readonly (ImageBitmap | undefined)[]) => {
  // All rows are measured first, because the card's background needs the full height and has to be
  // painted before the text on it.
  const lines = slip.SaleOrderProducts.map(goods => ({ ...goods, ...measureLine(pen, goods) }))
  const height = lines.reduce((sum, each) => sum + each.height, rowHeight)
  fillRoundRect(pen, margin, top, cardWidth, height, radius)
  setFont(pen, 14)
  drawText(pen, `${words.goods}(${formatTotalQuantity(slip)})`, left, top + 30)
  drawText(pen, `${words.total}:￥${changeTwoDecimal(slip.TotalPrice)}`, right, top + 30, { align: 'right' })
  let y = top + rowHeight
  for (const [index, { name, spec, height, Price, Amount, TotalPrice }] of lines.entries()) {
    drawDivider(pen, y - 0.5)
    // Stays visible as a grey square if the product has no picture.
    fillRoundRect(pen, left, y + 10, 50, 50, 4, frame)
    const picture = pictures[index]
    if (picture) drawPicture(pen, picture, left, y + 10, 50, 50, 4)
    setFont(pen, 15)
    for (const [row, text] of name.entries()) drawText(pen, text, left + 70, y + 25 + 19 * row)
    // The baseline of the name's last line. Price, quantity, amount and size are placed from here,
    // so they move down with a longer name.
    const below = y + 25 + 19 * (name.length - 1)
    setFont(pen, 13)
    drawText(pen, `${words.price}：${changeTwoDecimal(Price)}`, left + 70, below + 20, { maxWidth: 115 })
    drawText(pen, `${words.count}：${formatNumber(Amount)}`, left + 190, below + 20, { maxWidth: 130 })
    drawText(pen, `${words.amount}：${changeTwoDecimal(TotalPrice)}`, left + 190, below + 37, { maxWidth: 130 })
    for (const [row, text] of spec.entries()) drawText(pen, text, left + 70, below + 37 + 17 * row)
    y += height
  }
  return height
}

/** Draws a sale as one picture. Its texts are Chinese, as on every print slip. */
export const drawSalePicture = async (slip: SaleSlip, cardAndPointsRows: readonly SlipRow[]) => {
  // Products without a picture yield undefined, which keeps `pictures` in step with the product
  // rows by index.
  const pictures = await Promise.all(slip.SaleOrderProducts.map(({ ProductPic }) =>
    ProductPic ? loadPicture(pictureUrl(ProductPic)) : undefined))
  return drawToDataUrl(width, pen => {
    pen.fillStyle = ground
    // The height is known only once all cards are drawn, so the ground is painted far beyond what
    // a slip needs.
    pen.fillRect(0, 0, width, 1e5)
    let y = 10
    y += drawAndMeasureRowCard(pen, y, headRows(slip)) + 10
    y += drawAndMeasureGoodsCard(pen, y, slip, pictures) + 10
    // Without rows, the card and its gap of 10 are both left out.
    if (cardAndPointsRows.length) y += drawAndMeasureRowCard(pen, y, cardAndPointsRows) + 10
    return y + drawAndMeasureRowCard(pen, y, totalRows(slip)) + 30
  })
}
