import { isUyghur, printable } from '#model/folding.ts'
import { Place, type ReceiptTemplate } from '#model/print.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { chineseTxt, colonTxt, getLanguage, nameTxt, quantityTxt, translateTxt } from '#src/app/language.ts'
import { widthOf } from '#src/app/print/letters.ts'
import type { PrintedLine } from '#src/app/print/printing.ts'
import { Title } from '#src/runtime/settings.ts'
import { getOrderType } from '#src/utils/names.ts'
import { changeTwoDecimal, figureOf, inThrees } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/written.ts'
import { blanks, cutName, gapsOf, middle, papers, roomBetween, wrapped } from './paper.ts'
import { entriesOf, isPurchase, isUsualFoot, numberOf, valuesOf, type Receipt } from './receipt.ts'

const words = txt({
  customer: '客户', supplier: '供应商', number: '单号', date: '日期', operator: '操作员', phone: '客户电话', address: '客户地址',
  goods: '商品', quantity: '数量', price: '单价', amount: '金额', total: '总计', none: '无',
})

/** The order in which the entries follow the goods. */
const entries = [
  Place.discountRate, Place.discounted, Place.otherIncome, Place.otherExpend, Place.cardPay, Place.pointPay, Place.paid, Place.account,
  Place.debt, Place.totalDebt, Place.remark, Place.express, Place.printTime,
]
const storeEntries = [Place.storePhone, Place.storeAddress]

/** Receipt printers have no Arabic letters: there the paper speaks Chinese. */
export const isPaperChinese = () => Boolean(getLanguage().rightToLeft)

interface Printer {
  paper: '1' | '2'
  /** Whether the text goes out piece by piece. */
  inPieces: boolean
}

/**
 * The receipt as the server's conversion to printer bytes takes it: blanks fill the columns; tabs part the fields and
 * never reach the paper, nor do the eight blanks in front of a text that goes out in pieces.
 */
export const receiptText = (receipt: Receipt, template: ReceiptTemplate, printer: Printer) => {
  const { printContent, printFoot } = template
  const { order, products, storeInfo } = receipt
  const paper = papers[printer.paper]
  const shows = (place: Place) => Boolean(printContent[place]?.selected)
  const divider = `${'-'.repeat(paper.width)}\n`

  const isChinese = isPaperChinese()
  /** Whether the lines of a text break between words: on every paper those of Uyghur ones do. */
  const isSpaced = (text: string) => !isChinese && getLanguage().spaced || isUyghur(text)
  const say = (text: string) => isChinese ? chineseTxt(text) : printable(translateTxt(text))
  const named = (name = '') => isChinese ? name : nameTxt(name)
  const counted = (count: number, unit: string) => printable(isChinese ? `${figureOf(count)}${unit}` : quantityTxt(count, unit))
  const said = (name: string, value: string) => {
    const text = `${say(name)}${isChinese ? '：' : colonTxt()}${value}`
    return `${isSpaced(value) ? wrapped(printable(text), paper) : text}\n`
  }
  /**
   * A text in the middle of the paper.
   * Letters take as many lines as they need, each in the middle; `mark` stands between blanks and text.
   */
  const centred = (text: string, table: readonly number[], mark = '') => isSpaced(text)
    ? wrapped(printable(text), paper).split('\n').map(line => `${middle(line, paper)}${mark}${line}`).join('\n')
    : `${middle(printable(text), paper, table)}${mark}${printable(text)}`

  const head = () => {
    const shopName = storeInfo?.ShopName ?? ''
    const orderType = say(getOrderType(receipt.orderType) ?? '')
    const contact = [
      ...shows(Place.customerPhone) ? [said(words.phone, order.CustomerMobile ?? '')] : [],
      ...shows(Place.customerAddress) ? [said(words.address, order.CustomerAddress ?? '')] : [],
    ]
    return `\t\t${blanks(printer.inPieces ? 8 : 0)}${centred(shopName, paper.shopName)}${shopName ? '' : Title}\n`
      + `\t\t\r${centred(orderType, paper.orderType)}\n`
      + (isPurchase(receipt) ? said(words.supplier, named(order.SupplierName)) : said(words.customer, named(order.CustomerName)))
      + said(words.number, numberOf(receipt))
      + said(words.date, order.OrderDate)
      + said(words.operator, receipt.UserName)
      + (contact.join('') || '\n')
  }

  const cut = (name: string) => cutName(printable(name), paper, isUyghur(name))

  /**
   * A row of the table. A name that leaves its figures no room gets a line of its own;
   * where even that is too narrow, their digits stand together.
   */
  const row = (name: string, [quantity, ...sums]: [quantity: string, price: string, amount: string], behindFigure = '\t') => {
    const { start, rest } = cut(name)
    const parted = [quantity, ...sums.map(inThrees)]
    const figures = gapsOf(['', ...parted], paper).fits ? parted : parted.map(figure => figure.replaceAll('\u00A0', ''))
    const beside = gapsOf([start, ...figures], paper)
    const [cells, { gaps }] = beside.fits ? [[start, ...figures], beside] : [['', ...figures], gapsOf(['', ...figures], paper)]
    const line = cells
      .map((cell, place) => place < gaps.length ? `${cell}${place ? behindFigure : '\t'}${gaps[place]}\t` : `${cell}\n`)
      .join('')
    return beside.fits
      ? `${line}${rest && `${wrapped(rest, paper, isUyghur(name))}\n`}`
      : `${wrapped(printable(name), paper, isUyghur(name))}\n${line}`
  }

  const goodsRow = ({ Amount, UnitName = '', Price, TotalPrice, ...goods }: PrintedLine) =>
    row(goodsName(goods), [counted(Amount, shows(Place.unit) ? UnitName : ''), String(Price), String(TotalPrice)])

  const table = () => {
    const [before, between] = paper.totals
    const [total, count, amount] = [say(words.total), figureOf(order.Count), changeTwoDecimal(order.TotalPrice)]
    // Large sums move to the left: the line is not to wrap.
    const free = paper.width - widthOf(total + count + amount)
    const gap = Math.max(roomBetween([amount]), Math.min(between, free - before))
    const totals = [total, blanks(Math.max(1, Math.min(before, free - gap))), count, blanks(gap), amount]
    const columnHead = row(say(words.goods), [say(words.quantity), say(words.price), say(words.amount)], '')
    return `${divider}${columnHead}${products.map(goodsRow).join('')}${divider}${totals.join('\t')}\n\n`
  }

  const remarks = products.filter(({ Desc }) => Desc).map(({ Spec, Desc, ...line }) =>
    ` \t${printable(goodsName({ ProductName: cut(line.ProductName).start, Spec }))}(${Desc})\n`)
  const values: Partial<Record<Place, string>> = {
    ...valuesOf(receipt),
    [Place.account]: named(receipt.accountName),
    [Place.discountRate]: `${inThrees(order.discountRate ?? 100)}%`,
    [Place.totalDebt]: inThrees(order.AccumulativeArrears ?? ''),
    [Place.remark]: remarks.join('') + order.Desc,
    [Place.express]: order.ExpressID || say(words.none),
  }
  const list = (places: Place[]) => entriesOf(receipt, template, places.filter(shows), values)
    .map(({ name, value }) => said(name, value))
    .join('')

  const foot = isUsualFoot(printFoot) ? say(printFoot) : printFoot
  const text = head() + table()
    + list(entries) + (isPurchase(receipt) ? '' : divider) + list(storeEntries)
    + `\t${centred(foot, paper.footer, '\t\r')}\n\n\n`
  // Printers know only one blank.
  return text.replaceAll('\u00a0', ' ')
}
