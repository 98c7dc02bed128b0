import type { LabelGoods, LabelSettings } from '#src/app/print/printing.ts'
import { asWritten, txt } from '#src/utils/written.ts'

type Size = LabelSettings['labelTypeData']

interface Paper {
  /** How many fields fit under the bar code. */
  fields: number
  /** The lines that fields may take. */
  lines: number
  /** The height of the bars in dots. */
  barHeight: number
}

export const labelPapers: Record<Size, Paper> = {
  '58*30': { fields: 2, lines: 2, barHeight: 100 },
  '58*40': { fields: 4, lines: 5, barHeight: 94 },
}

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
export const labelCount = ({ Amount }: Pick<LabelGoods, 'Amount'>, { printNumber }: Pick<LabelSettings, 'printNumber'>) => whole(printNumber) || whole(Amount)

/** The goods of every single label, in printing order. */
export const labelsOf = (goods: readonly LabelGoods[], settings: LabelSettings) =>
  goods.flatMap(each => Array.from({ length: labelCount(each, settings) }, () => each))

/** What stands under the bar code. */
export const labelLines = (goods: LabelGoods, shopName: string, fieldList: LabelSettings['fieldList']) => {
  const values = [shopName, goods.ProductName, goods.BrandName, goods.Spec, goods.UnitName, `¥${goods.RetailPrice || (goods.Price ?? '')}`]
  return fieldList.flatMap(({ name, selected }, place) => selected ? [`${name}：${values[place] ?? ''}`] : [])
}

/** The text under the bars. However much it says, it is equally long: the next label is to start at its own top. */
export const labelText = (code: string, lines: readonly string[], size: Size) => {
  const free = Math.max(0, labelPapers[size].lines - lines.length)
  return [`\t\t${' '.repeat(9)}${code}`, ...lines.map(line => `    ${line}`)].join('\n') + '\n'.repeat(free + 2)
}

/** One fed line in the printer's bytes. */
const PrintRow = 'DQo='

/** Puts the bars before their text, with the blank lines around them. A text in pieces wants the bars in pieces too. */
export const labelPrintout = (bars: string, text: string | readonly string[], { printTopRowHeight, printBottomRowHeight }: LabelSettings) => {
  const top = PrintRow.repeat(whole(printTopRowHeight)) + bars
  return typeof text === 'string'
    ? [top, text + PrintRow.repeat(whole(printBottomRowHeight) + 1)]
    : [...top.match(/.{1,20}/g) ?? [], ...text]
}
