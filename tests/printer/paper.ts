import JsBarcode from 'jsbarcode'

interface Roll {
  /** Dots across the print head. */
  head: number
  /** The height in dots of the labels on the roll. */
  label?: number
}

const dotsPerMillimetre = 8
/** Receipts 58 and 80 mm wide, and labels 58 mm wide. */
const rolls = {
  58: { head: 384 },
  80: { head: 576 },
  '58*30': { head: 384, label: 240 },
  '58*40': { head: 384, label: 320 },
} satisfies Record<string, Roll>

export type PaperKind = keyof typeof rolls
export const isPaperKind = (kind: string): kind is `${PaperKind}` => kind in rolls

/** The labels of a roll lie 2 mm apart. */
const labelGap = 2 * dotsPerMillimetre
const labelWidth = 58 * dotsPerMillimetre

/** The printed strip. */
interface Paper {
  /** The printed text line by line, with a blank for every empty column. */
  lines: string[]
  /** The codes printed as bars. */
  codes: string[]
  /** What the printer could not make sense of; a real one prints rubbish for it. */
  mistakes: string[]
  /** The dots that the paper has moved. */
  length: number
  svg: string
}

const column = 12
const usualLine = 30
const wordHeight = 24
const tab = 8 * column

const barFormats: Partial<Record<number, string>> = { 65: 'UPC', 67: 'EAN13', 68: 'EAN8', 69: 'CODE39', 73: 'CODE128' }

const barsOf = (code: string, format: string | undefined) => {
  const drawing: { encodings?: { data: string }[] } = {}
  JsBarcode(drawing, code, { format, flat: true, valid: () => {} })
  return drawing.encodings?.map(({ data }) => data).join('') ?? ''
}

const brace = 0x7b

/** Code 128 names the set of what follows: from "{C" on, each byte holds two digits. */
const codeOf = (data: number[]) => {
  if (data[0] !== brace) return String.fromCharCode(...data)
  const rest = [...data]
  let code = ''
  let inPairs = false
  for (let byte = rest.shift(); byte !== undefined; byte = rest.shift()) {
    const set = byte === brace ? rest.shift() : undefined
    if (set !== undefined && set !== brace) inPairs = set === 0x43
    else code += inPairs ? String(byte).padStart(2, '0') : String.fromCharCode(byte)
  }
  return code
}

const escape = (text: string) => text.replace(/[&<>]/g, sign => `&#${sign.charCodeAt(0)};`)

const hex = (...bytes: number[]) => bytes.map(byte => byte.toString(16).padStart(2, '0')).join(' ')

/** Prints the bytes as a receipt printer does: GBK text, tabs every eight columns, and the commands for bars. */
export const printOn = (kind: PaperKind | `${PaperKind}`, bytes: Uint8Array): Paper => {
  const { head, label }: Roll = rolls[kind]
  const rows: { x: number, text: string }[][] = [[]]
  const codes: string[] = []
  const mistakes: string[] = []
  const shapes: string[] = []
  let x = 0
  let y = 0
  let at = 0
  let indent = 0
  let lineHeight = usualLine
  /** How many times as wide as usual the letters are. */
  let size = 1
  let isChinese = true
  let barHeight = 162
  let barWidth = 3

  const next = () => bytes[at++] ?? 0
  const feed = (dots = lineHeight) => { x = indent; y += dots; rows.push([]) }
  const put = (text: string, wide: number) => {
    if (x + wide * size > head) feed()
    if (label && y % (label + labelGap) + wordHeight > label) mistakes.push(`${text} between two labels`)
    rows.at(-1)?.push({ x, text })
    shapes.push(`<text x="${x}" y="${y + 22}" font-size="${(wide === column ? 20 : 24) * size}">${escape(text)}</text>`)
    x += wide * size
  }
  const mistake = (what: string) => {
    mistakes.push(what)
    put('▯', 2 * column)
  }

  const printBars = () => {
    const kind = next()
    // What comes piece by piece can end anywhere.
    const length = kind < 65 ? Math.max(0, bytes.indexOf(0, at) - at) : next()
    const data = [...bytes.subarray(at, at + length)]
    const code = codeOf(data)
    at += kind < 65 ? length + 1 : length
    const bars = barsOf(code, data[0] === brace && data[1] === 0x42 ? 'CODE128B' : barFormats[kind < 65 ? kind + 65 : kind])
    if (!bars || x + bars.length * barWidth > head) return mistake(`bars of ${code}`)
    if (label && y % (label + labelGap) + barHeight > label) mistakes.push(`${code} between two labels`)
    for (const { index, 0: run } of bars.matchAll(/1+/g)) {
      shapes.push(`<rect x="${x + index * barWidth}" y="${y}" width="${run.length * barWidth}" height="${barHeight}"/>`)
    }
    codes.push(code)
    feed(barHeight)
  }

  const commands: Partial<Record<string, () => void>> = {
    '1b 40': () => {
      indent = x = 0
      lineHeight = usualLine
      size = 1
    },
    '1b 24': () => { x = next() + 256 * next() },
    '1b 64': () => { for (let lines = next(); lines > 0; lines--) feed() },
    '1b 33': () => { lineHeight = next() },
    '1b 4a': () => feed(next()),
    '1c 26': () => { isChinese = true },
    '1c 2e': () => { isChinese = false },
    '1d 21': () => { size = (next() >> 4) + 1 },
    '1d 4c': () => { indent = x = next() + 256 * next() },
    '1d 68': () => { barHeight = next() },
    '1d 77': () => { barWidth = next() },
    // Where the digits stand under the bars, and in which letters.
    '1d 48': next,
    '1d 66': next,
    '1d 6b': printBars,
  }

  while (at < bytes.length) {
    const byte = next()
    if (byte === 0x0a) feed()
    else if (byte === 0x09) x = (Math.floor(x / tab) + 1) * tab
    else if (byte === 0x0d || byte === 0) continue
    else if (byte === 0x1b || byte === 0x1c || byte === 0x1d) {
      const name = hex(byte, next())
      const run = commands[name]
      if (run) run()
      else mistake(name)
    } else if (byte < 0x20) mistake(hex(byte))
    else if (byte < 0x80 || !isChinese) put(String.fromCharCode(byte), column)
    else {
      const letter = new TextDecoder('gbk').decode(Uint8Array.of(byte, next()))
      if (letter.includes('\uFFFD')) mistake(hex(byte))
      else put(letter, 2 * column)
    }
  }

  const lines = rows.map(row => row.reduce((line, { x, text }) => {
    const columns = line.replace(/[^\x20-\x7e]/g, '  ').length
    return line + ' '.repeat(Math.max(0, Math.round(x / column) - columns)) + text
  }, ''))
  const height = y + 2 * usualLine
  const margin = label ? (labelWidth - head) / 2 : 16
  const sheets = label
    ? Array.from({ length: Math.ceil(y / (label + labelGap)) }, (_, place) =>
        `<rect x="${-margin}" y="${place * (label + labelGap)}" width="${labelWidth}" height="${label}" rx="16" fill="#fff"/>`)
    : [`<rect x="-16" y="-16" width="${head + 32}" height="${height + 32}" fill="#fff"/>`]
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-margin} -16 ${head + 2 * margin} ${height + 32}" `
    + `width="${(head + 2 * margin) / 1.6}" `
    + `font-family="'Noto Sans Mono CJK SC', 'Noto Sans CJK SC', monospace" xml:space="preserve" style="background: #bbb">`
    + `${sheets.join('')}${shapes.join('')}</svg>`
  return { lines, codes, mistakes, length: y, svg }
}
