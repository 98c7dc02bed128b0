import { truncateAtWord } from '#model/truncateAtWord.ts'
import { feedPaperCommand, labelStartCommand } from '#src/app/print/commands.ts'
import { printedText, printedWidth } from '#src/app/print/printableText.ts'
import type { LabelGoods, LabelSettings } from '#src/app/print/printData.ts'
import { asWritten, txt } from '#src/utils/txt.ts'

type Size = LabelSettings['labelTypeData']

interface Paper {
  /** How many fields fit under the bar code. */
  fields: number
  /** How many lines of text fit under the bar code: a long field takes several. */
  lines: number
  /** In dots. */
  height: number
  barHeight: number
}

export const labelPapers: Record<Size, Paper> = {
  '58*30': { fields: 2, lines: 3, height: 240, barHeight: 100 },
  '58*40': { fields: 4, lines: 6, height: 320, barHeight: 94 },
}

/** In dots. */
const lineHeight = 30
/** In dots, between two labels on the roll. */
const gap = 16

const fieldNames = txt(['店名', '名称', '品牌', '型号规格', '单位', '价格'])
const defaultSelection = asWritten(['名称', '价格'])

export const defaultFields = (): LabelSettings['fieldList'] =>
  fieldNames.map((name, index) => ({ id: index + 1, name, selected: defaultSelection.includes(name) ? 1 : 0 }))

/** The settings of a phone on which they weren't changed yet. */
export const defaultLabelSettings = (): LabelSettings => ({
  fieldList: defaultFields(), barcodeType: 'EAN13', labelType: '58*30mm', labelTypeData: '58*30',
  printAll: true, printNumber: 0, printTopRowHeight: 1, printBottomRowHeight: 1,
})

const toWholeNumber = (figure: number) => Math.max(0, Math.trunc(figure))

/** The number in the settings, otherwise one label for each whole unit of the quantity: 2.7 kg get two labels, 0.5 kg none. */
export const labelCount = ({ Amount }: Pick<LabelGoods, 'Amount'>, { printNumber }: Pick<LabelSettings, 'printNumber'>) =>
  toWholeNumber(printNumber) || toWholeNumber(Amount)

/** One entry for each label, in the order of printing. */
export const repeatForEachLabel = (goods: readonly LabelGoods[], settings: LabelSettings) =>
  goods.flatMap(each => Array.from({ length: labelCount(each, settings) }, () => each))

/** The fields under the bar code. */
export const labelLines = (goods: LabelGoods, shopName: string, fieldList: LabelSettings['fieldList']) => {
  const values = [shopName, goods.ProductName, goods.BrandName, goods.Spec, goods.UnitName, `¥${goods.RetailPrice || (goods.Price ?? '')}`]
  return fieldList.flatMap(({ name, selected }, place) => selected ? [`${name}：${values[place] ?? ''}`] : [])
}

/** How many narrow characters fit into a line. */
const columns = 32
/** Spaces before each text. */
const indent = 4

const wrapField = (text: string, breaksWords = false): string[] => {
  const letters = [...text]
  const firstTooWide = letters.findIndex((_, place) => printedWidth(letters.slice(0, place + 1).join('')) > columns - indent)
  if (firstTooWide < 0) return [text]
  const line = breaksWords ? letters.slice(0, firstTooWide).join('') : truncateAtWord(text, firstTooWide)
  return [line, ...wrapField(text.slice(line.length).trimStart(), breaksWords)]
}

/** Breaks long fields into several lines, as far as the label has room. Words stay whole, unless the end of the text would be lost. */
export const wrapToPaper = (fields: readonly string[], size: Size) => {
  let spareLines = labelPapers[size].lines - fields.length
  return fields.flatMap(field => {
    const text = printedText(field).replace(/[\n\u00a0]/g, ' ')
    const whole = wrapField(text)
    const lines = (whole.length > 1 + spareLines ? wrapField(text, true) : whole).slice(0, 1 + spareLines)
    spareLines -= lines.length - 1
    return lines
  })
}

/** The text under the bars: the digits of the code, then the fields. */
export const textUnderBarCode = (code: string, lines: readonly string[]): string => [
  `\t\t${' '.repeat(Math.max(0, Math.min(9, columns - code.length)))}${code}`,
  ...lines.map(line => `${' '.repeat(indent)}${line}`),
  '',
].join('\n')

/**
 * The print job for a label with the picture `bars`, and a text of so many `lines`. All labels are equally long, whatever
 * their text, so that the next one begins at its own top edge. More than one blank line at the top makes them longer.
 */
export const labelPrintout = (
  bars: string,
  text: string | readonly string[],
  lines: number,
  { labelTypeData, printTopRowHeight, printBottomRowHeight }: LabelSettings,
) => {
  const { height, barHeight } = labelPapers[labelTypeData]
  const free = height - barHeight - lineHeight
  // One more line, for the digits of the code.
  const textHeight = Math.min(lineHeight, Math.floor(free / (lines + 1)))
  const [above, below] = [toWholeNumber(printTopRowHeight), toWholeNumber(printBottomRowHeight)]
  const blank = feedPaperCommand(lineHeight)
  const top = labelStartCommand(textHeight) + blank.repeat(above) + bars
  const end = feedPaperCommand(free + gap - textHeight * (lines + 1))
  // iPhones send the text in one piece, and also print the blank lines at the bottom, except the first. A label is as long as
  // its paper if it has one blank line at the top. Without that line, one is added at the bottom.
  if (typeof text === 'string') return [top, text + end + blank.repeat(Math.max(0, 1 - above) + Math.max(0, below - 1))]
  return [...top.match(/.{1,80}/g) ?? [], ...text, end]
}
