import { Place, type ReceiptTemplate } from '#model/print.ts'
import type { PrintedLine } from '#src/app/print/printing.ts'
import { Title } from '#src/runtime/settings.ts'
import { getOrderType } from '#src/utils/names.ts'
import { changeTwoDecimal, toFixed } from '#src/utils/numbers.ts'
import { asWritten } from '#src/utils/written.ts'
import { depositOf, isPurchase, numberOf, valuesOf, type Receipt } from './receipt.ts'

/** The blanks beside a text, by the text's length; longer texts get the last number. */
type Blanks = readonly number[]

interface Paper {
  /** Narrow characters in a line. */
  width: number
  /** Characters of a goods' name in front of its figures; the rest follows in a line of its own. */
  nameLength: number
  shopName: Blanks
  orderType: Blanks
  footer: Blanks
  /** How wide the columns in front of the amounts are, in narrow characters. */
  columns: { name: number, quantity: number, price: number }
  /** Before the total quantity and the total amount. */
  totals: readonly [number, number]
}

/** By the phone's setting: 58 and 80 mm. */
const papers: Record<'1' | '2', Paper> = {
  1: {
    width: 32,
    nameLength: 5,
    shopName: [15, 15, 14, 13, 12, 11, 11, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0],
    orderType: [13, 13, 13, 13, 13, 11],
    footer: [10, 10, 10, 10, 10, 10, 10, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1],
    columns: { name: 11, quantity: 7, price: 7 },
    totals: [8, 7],
  },
  2: {
    width: 48,
    nameLength: 9,
    shopName: [23, 23, 22, 21, 20, 19, 17, 15, 13, 11, 10, 8, 6, 4, 2, 1, 0],
    orderType: [21, 21, 21, 21, 21, 19],
    footer: [18],
    columns: { name: 19, quantity: 9, price: 9 },
    totals: [16, 11],
  },
}

const blanks = (count = 0) => ' '.repeat(count)
const beside = (text: string, table: Blanks) => blanks(table[Math.min(text.length, table.length - 1)])

/** Chinese characters are twice as wide as Latin ones. */
const widthOf = (text: string) => text.replace(/[^\x20-\x7e]/g, '  ').length
/** The text with the blanks that fill its column: at least one. */
const filled = (text: string, width: number) => `${text}\t${blanks(Math.max(1, width - widthOf(text)))}`

const words = asWritten({
  customer: '客户', supplier: '供应商', number: '单号', date: '日期', operator: '操作员', phone: '客户电话', address: '客户地址',
  goods: '商品', quantity: '数量', price: '单价', amount: '金额', total: '总计', none: '无',
})

const said = (name: string, value: string | number) => `${name}：${value}\n`

/** The order in which the entries follow the goods. */
const entries = [
  Place.discountRate, Place.discounted, Place.otherIncome, Place.otherExpend, Place.cardPay, Place.pointPay, Place.paid, Place.account,
  Place.debt, Place.totalDebt, Place.remark, Place.express, Place.printTime,
]
const storeEntries = [Place.storePhone, Place.storeAddress]

interface Printer {
  paper: '1' | '2'
  /** Whether the text goes out piece by piece. */
  inPieces: boolean
}

/**
 * The receipt as the server's conversion to printer bytes takes it: blanks fill the columns; tabs part the fields and
 * never reach the paper, nor do the eight blanks in front of a text that goes out in pieces.
 */
export const receiptText = (receipt: Receipt, { printContent, printFoot }: ReceiptTemplate, printer: Printer) => {
  const { order, products, storeInfo } = receipt
  const paper = papers[printer.paper]
  const shows = (place: Place) => Boolean(printContent[place]?.selected)
  const divider = `${'-'.repeat(paper.width)}\n`

  const head = () => {
    const shopName = storeInfo?.ShopName ?? ''
    const orderType = getOrderType(receipt.orderType) ?? ''
    const contact = [
      ...shows(Place.customerPhone) ? [`${words.phone}：${order.CustomerMobile ?? ''}`] : [],
      ...shows(Place.customerAddress) ? [`${words.address}：${order.CustomerAddress ?? ''}`] : [],
    ]
    return `\t\t${blanks(printer.inPieces ? 8 : 0)}${beside(shopName, paper.shopName)}${shopName || Title}\n`
      + `\t\t\r${beside(orderType, paper.orderType)}${orderType}\n`
      + (isPurchase(receipt) ? said(words.supplier, order.SupplierName ?? '') : said(words.customer, order.CustomerName))
      + said(words.number, numberOf(receipt))
      + said(words.date, order.OrderDate)
      + said(words.operator, receipt.UserName)
      + `${contact.join('\n')}\n`
  }

  const columns = (name: string, quantity: string, price: string, amount: string | number) =>
    `${[filled(name, paper.columns.name), filled(quantity, paper.columns.quantity), filled(price, paper.columns.price), amount].join('\t')}\n`
  const { goods, quantity, price, amount: sum } = words
  const columnHead = `${filled(goods, paper.columns.name)}\t${[quantity, price].map(word => `${word}${blanks(paper.columns.quantity - widthOf(word))}\t`).join('')}${sum}\n`

  const row = ({ ProductName, Amount, UnitName = '', Price, TotalPrice }: PrintedLine) => {
    const rest = ProductName.slice(paper.nameLength)
    const quantity = `${Amount}${shows(Place.unit) ? UnitName : ''}`
    return `${columns(ProductName.slice(0, paper.nameLength), quantity, String(Price), TotalPrice)}${rest && `${rest}\n`}`
  }

  const table = () => {
    const [before, between] = paper.totals
    const [count, amount] = [String(toFixed(order.Count, 4)), changeTwoDecimal(order.TotalPrice)]
    // Large sums move to the left: the line is not to wrap.
    const free = paper.width - widthOf(words.total + count + amount)
    const gap = Math.max(1, Math.min(between, free - before))
    const totals = [words.total, blanks(Math.max(1, Math.min(before, free - gap))), count, blanks(gap), amount]
    return `${divider}${columnHead}${products.map(row).join('')}${divider}${totals.join('\t')}\n\n`
  }

  const remarks = products.filter(({ Desc }) => Desc).map(({ ProductName, Desc }) => ` \t${ProductName.slice(0, paper.nameLength)}(${Desc})\n`)
  const values: Partial<Record<Place, string>> = {
    ...valuesOf(receipt),
    [Place.discountRate]: `${order.discountRate ?? 100}%`,
    [Place.totalDebt]: String(order.AccumulativeArrears ?? ''),
    [Place.remark]: remarks.join('') + order.Desc,
    [Place.express]: order.ExpressID || words.none,
  }
  const list = (places: Place[]) => places.filter(shows)
    .flatMap(place => [...place === Place.paid ? depositOf(receipt) : [], { name: printContent[place]?.name ?? '', value: values[place] ?? '' }])
    .map(({ name, value }) => said(name, value)).join('')

  return head() + table()
    + list(entries) + (isPurchase(receipt) ? '' : divider) + list(storeEntries)
    + `\t${beside(printFoot, paper.footer)}\t\r${printFoot}\n\n\n`
}
