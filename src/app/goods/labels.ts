import { beginning } from '#model/words.ts'
import { feed, labelStart } from '#src/app/print/commands.ts'
import { onPaper, widthOf } from '#src/app/print/letters.ts'
import type { LabelGoods, LabelSettings } from '#src/app/print/printing.ts'
import { asWritten, txt } from '#src/utils/written.ts'

type Size = LabelSettings['labelTypeData']

interface Paper {
  /** How many fields fit under the bar code. */
  fields: number
  /** The lines that fields may take: long ones take two or more. */
  lines: number
  /** In dots. */
  height: number
  barHeight: number
}

export const labelPapers: Record<Size, Paper> = {
  '58*30': { fields: 2, lines: 3, height: 240, barHeight: 100 },
  '58*40': { fields: 4, lines: 6, height: 320, barHeight: 94 },
}

/** In dots: a line of text, and what lies between two labels on their roll. */
const lineHeight = 30
const gap = 16

const fieldNames = txt(['店名', '名称', '品牌', '型号规格', '单位', '价格'])
const usualNames = asWritten(['名称', '价格'])

export const usualFields = (): LabelSettings['fieldList'] =>
  fieldNames.map((name, place) => ({ id: place + 1, name, selected: usualNames.includes(name) ? 1 : 0 }))

/** How a phone prints labels that has not been told otherwise. */
export const usualLabel = (): LabelSettings => ({
  fieldList: usualFields(), barcodeType: 'EAN13', labelType: '58*30mm', labelTypeData: '58*30',
  printAll: true, printNumber: 0, printTopRowHeight: 1, printBottomRowHeight: 1,
})

const whole = (figure: number) => Math.max(0, Math.trunc(figure))

/** How many labels some goods get: what is weighed one for each whole unit. */
export const labelCount = ({ Amount }: Pick<LabelGoods, 'Amount'>, { printNumber }: Pick<LabelSettings, 'printNumber'>) =>
  whole(printNumber) || whole(Amount)

/** The goods of every single label, in printing order. */
export const labelsOf = (goods: readonly LabelGoods[], settings: LabelSettings) =>
  goods.flatMap(each => Array.from({ length: labelCount(each, settings) }, () => each))

/** What stands under the bar code. */
export const labelLines = (goods: LabelGoods, shopName: string, fieldList: LabelSettings['fieldList']) => {
  const values = [shopName, goods.ProductName, goods.BrandName, goods.Spec, goods.UnitName, `¥${goods.RetailPrice || (goods.Price ?? '')}`]
  return fieldList.flatMap(({ name, selected }, place) => selected ? [`${name}：${values[place] ?? ''}`] : [])
}

/** Narrow characters in a line, and those before each text. */
const columns = 32
const indent = 4

const wrapped = (text: string, isTorn = false): string[] => {
  const letters = [...text]
  const fitting = letters.findIndex((_, place) => widthOf(letters.slice(0, place + 1).join('')) > columns - indent)
  if (fitting < 0) return [text]
  const line = isTorn ? letters.slice(0, fitting).join('') : beginning(text, fitting)
  return [line, ...wrapped(text.slice(line.length).trimStart(), isTorn)]
}

/**
 * The fields as they are printed: long ones go on in further lines while the paper has any to spare. Words stay whole, unless their end
 * would be lost by it.
 */
export const linesOnPaper = (fields: readonly string[], size: Size) => {
  let spare = labelPapers[size].lines - fields.length
  return fields.flatMap(field => {
    const text = onPaper(field).replace(/[\n\u00a0]/g, ' ')
    const whole = wrapped(text)
    const lines = (whole.length > 1 + spare ? wrapped(text, true) : whole).slice(0, 1 + spare)
    spare -= lines.length - 1
    return lines
  })
}

/** The text under the bars. */
export const labelText = (code: string, lines: readonly string[]) => [
  `\t\t${' '.repeat(Math.max(0, Math.min(9, columns - code.length)))}${code}`,
  ...lines.map(line => `${' '.repeat(indent)}${line}`),
  '',
].join('\n')

/**
 * Puts the bars before their text of so many lines. However much a label says, it is equally long: the next one is to start at its own top.
 * Blank lines beyond the one at the top make it longer.
 */
export const labelPrintout = (
  bars: string,
  text: string | readonly string[],
  lines: number,
  { labelTypeData, printTopRowHeight, printBottomRowHeight }: LabelSettings,
) => {
  const { height, barHeight } = labelPapers[labelTypeData]
  const free = height - barHeight - lineHeight
  // The digits have a line of their own.
  const textHeight = Math.min(lineHeight, Math.floor(free / (lines + 1)))
  const [above, below] = [whole(printTopRowHeight), whole(printBottomRowHeight)]
  const blank = feed(lineHeight)
  const top = labelStart(textHeight) + blank.repeat(above) + bars
  const end = feed(free + gap - textHeight * (lines + 1))
  // Phones of Apple feed the lines below as well. Where there are none at either end, the label is still as long as its paper.
  if (typeof text === 'string') return [top, text + end + blank.repeat(Math.max(0, 1 - above) + Math.max(0, below - 1))]
  return [...top.match(/.{1,80}/g) ?? [], ...text, end]
}
