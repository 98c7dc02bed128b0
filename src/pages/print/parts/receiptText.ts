import { isUyghur, toPrinterText } from '#model/textNormalization.ts'
import { ReceiptField, type ReceiptTemplate } from '#model/print.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { chineseTxt, colonTxt, getLanguage, nameTxt, quantityTxt, translateTxt } from '#src/app/language.ts'
import { printedWidth } from '#src/app/print/printableText.ts'
import type { PrintedLine } from '#src/app/print/printData.ts'
import { Title } from '#src/runtime/settings.ts'
import { getOrderType } from '#src/utils/names.ts'
import { changeTwoDecimal, formatNumber, groupDigits } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import { spaces, splitName, calculateGaps, spacesToCentre, papers, minGapFor, insertLineBreaks } from './paper.ts'
import { createReceiptEntries, isPurchase, isDefaultFoot, documentNumber, valuesOf, type Receipt } from './receipt.ts'

const words = txt({
  customer: '客户', supplier: '供应商', number: '单号', date: '日期', operator: '操作员', phone: '客户电话', address: '客户地址',
  goods: '商品', quantity: '数量', price: '单价', amount: '金额', total: '总计', none: '无',
})

/** In the order in which they are printed below the products. */
const fieldsAfterGoods = [
  ReceiptField.discountRate, ReceiptField.discounted, ReceiptField.otherIncome, ReceiptField.otherExpend, ReceiptField.cardPay,
  ReceiptField.pointPay, ReceiptField.paid, ReceiptField.account,
  ReceiptField.debt, ReceiptField.totalDebt, ReceiptField.remark, ReceiptField.express, ReceiptField.printTime,
]
const storeFields = [ReceiptField.storePhone, ReceiptField.storeAddress]

/** Receipt printers have no Arabic letters, so the app prints in Chinese when it is in Uyghur. */
export const isPrintedInChinese = () => Boolean(getLanguage().rightToLeft)

interface PrinterOptions {
  paper: '1' | '2'
  /** Whether the phone sends the text to the printer in pieces, with pauses between them. */
  inPieces: boolean
}

/**
 * The print slip in the format that the server converts for the printer. Spaces fill the columns. Tabs separate the fields and
 * aren't printed; nor are the eight spaces before a text that is sent in pieces.
 */
export const receiptText = (receipt: Receipt, template: ReceiptTemplate, printer: PrinterOptions) => {
  const { printContent, printFoot } = template
  const { order, products, storeInfo } = receipt
  const paper = papers[printer.paper]
  const isShown = (field: ReceiptField) => Boolean(printContent[field]?.selected)
  const divider = `${'-'.repeat(paper.width)}\n`

  const isChinese = isPrintedInChinese()
  /** Whether lines of a text may only break between words. For Uyghur words this is so in every language of the phone. */
  const breaksAtSpaces = (text: string) => !isChinese && getLanguage().hasWordSpaces || isUyghur(text)
  const translate = (text: string) => isChinese ? chineseTxt(text) : toPrinterText(translateTxt(text))
  const printedName = (name = '') => isChinese ? name : nameTxt(name)
  const quantityWithUnit = (count: number, unit: string) => toPrinterText(isChinese ? `${formatNumber(count)}${unit}` : quantityTxt(count, unit))
  const entryLine = (name: string, value: string) => {
    const text = `${translate(name)}${isChinese ? '：' : colonTxt()}${value}`
    return `${breaksAtSpaces(value) ? insertLineBreaks(toPrinterText(text), paper) : text}\n`
  }
  /**
   * Centres a text. If it has spaces between words, it can take several lines, each of them centred. `mark` goes between the
   * leading spaces and the text, and isn't printed: it separates fields.
   */
  const centreText = (text: string, table: readonly number[], mark = '') => breaksAtSpaces(text)
    ? insertLineBreaks(toPrinterText(text), paper).split('\n').map(line => `${spacesToCentre(line, paper)}${mark}${line}`).join('\n')
    : `${spacesToCentre(toPrinterText(text), paper, table)}${mark}${toPrinterText(text)}`

  const headText = () => {
    const shopName = storeInfo?.ShopName ?? ''
    const orderType = translate(getOrderType(receipt.orderType) ?? '')
    const contact = [
      ...isShown(ReceiptField.customerPhone) ? [entryLine(words.phone, order.CustomerMobile ?? '')] : [],
      ...isShown(ReceiptField.customerAddress) ? [entryLine(words.address, order.CustomerAddress ?? '')] : [],
    ]
    return `\t\t${spaces(printer.inPieces ? 8 : 0)}${centreText(shopName, paper.shopName)}${shopName ? '' : Title}\n`
      + `\t\t\r${centreText(orderType, paper.orderType)}\n`
      + (
        isPurchase(receipt)
          ? entryLine(words.supplier, printedName(order.SupplierName))
          : entryLine(words.customer, printedName(order.CustomerName))
      )
      + entryLine(words.number, documentNumber(receipt))
      + entryLine(words.date, order.OrderDate)
      + entryLine(words.operator, receipt.UserName)
      + (contact.join('') || '\n')
  }

  const cutToColumn = (name: string) => splitName(toPrinterText(name), paper, isUyghur(name))

  /**
   * A row of the table. A long name that leaves no space for the figures gets a line of its own. If the figures are still
   * too long, the spaces between their digits are left out.
   */
  const tableRow = (name: string, [quantity, ...sums]: [quantity: string, price: string, amount: string], afterFigure = '\t') => {
    const { start, rest } = cutToColumn(name)
    const parted = [quantity, ...sums.map(groupDigits)]
    const figures = calculateGaps(['', ...parted], paper).fits ? parted : parted.map(figure => figure.replaceAll('\u00A0', ''))
    const beside = calculateGaps([start, ...figures], paper)
    const [cells, { gaps }] = beside.fits ? [[start, ...figures], beside] : [['', ...figures], calculateGaps(['', ...figures], paper)]
    const line = cells
      .map((cell, index) => index < gaps.length ? `${cell}${index ? afterFigure : '\t'}${gaps[index]}\t` : `${cell}\n`)
      .join('')
    return beside.fits
      ? `${line}${rest && `${insertLineBreaks(rest, paper, isUyghur(name))}\n`}`
      : `${insertLineBreaks(toPrinterText(name), paper, isUyghur(name))}\n${line}`
  }

  const goodsRow = ({ Amount, UnitName = '', Price, TotalPrice, ...goods }: PrintedLine) =>
    tableRow(goodsName(goods), [quantityWithUnit(Amount, isShown(ReceiptField.unit) ? UnitName : ''), String(Price), String(TotalPrice)])

  const tableText = () => {
    const [before, between] = paper.totals
    const [total, count, amount] = [translate(words.total), formatNumber(order.Count), changeTwoDecimal(order.TotalPrice)]
    // Long totals begin further to the left, so that the line doesn't wrap.
    const free = paper.width - printedWidth(total + count + amount)
    const gap = Math.max(minGapFor([amount]), Math.min(between, free - before))
    const totals = [total, spaces(Math.max(1, Math.min(before, free - gap))), count, spaces(gap), amount]
    const columnHead = tableRow(translate(words.goods), [translate(words.quantity), translate(words.price), translate(words.amount)], '')
    return `${divider}${columnHead}${products.map(goodsRow).join('')}${divider}${totals.join('\t')}\n\n`
  }

  const remarks = products.filter(({ Desc }) => Desc).map(({ Spec, Desc, ...line }) =>
    ` \t${toPrinterText(goodsName({ ProductName: cutToColumn(line.ProductName).start, Spec }))}(${Desc})\n`)
  const values: Partial<Record<ReceiptField, string>> = {
    ...valuesOf(receipt),
    [ReceiptField.account]: printedName(receipt.accountName),
    [ReceiptField.discountRate]: `${groupDigits(order.discountRate ?? 100)}%`,
    [ReceiptField.totalDebt]: groupDigits(order.AccumulativeArrears ?? ''),
    [ReceiptField.remark]: remarks.join('') + order.Desc,
    [ReceiptField.express]: order.ExpressID || translate(words.none),
  }
  const entryLines = (fields: ReceiptField[]) => createReceiptEntries(receipt, template, fields.filter(isShown), values)
    .map(({ name, value }) => entryLine(name, value))
    .join('')

  const foot = isDefaultFoot(printFoot) ? translate(printFoot) : printFoot
  const text = headText() + tableText()
    + entryLines(fieldsAfterGoods) + (isPurchase(receipt) ? '' : divider) + entryLines(storeFields)
    + `\t${centreText(foot, paper.footer, '\t\r')}\n\n\n`
  // Printers don't know the non-breaking space.
  return text.replaceAll('\u00a0', ' ')
}
