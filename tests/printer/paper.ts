import JsBarcode from 'jsbarcode'

interface Roll {
  /** In dots. */
  headWidth: number
  /** In dots. Receipt paper has no labels. */
  labelHeight?: number
}

const dotsPerMillimetre = 8
/** Receipt paper by its width, and labels by their width and height, in millimetres. */
const rolls = {
  58: { headWidth: 384 },
  80: { headWidth: 576 },
  '58*30': { headWidth: 384, labelHeight: 240 },
  '58*40': { headWidth: 384, labelHeight: 320 },
} satisfies Record<string, Roll>

export type PaperKind = keyof typeof rolls
export const isPaperKind = (kind: string): kind is `${PaperKind}` => kind in rolls

const labelGap = 2 * dotsPerMillimetre
const labelWidth = 58 * dotsPerMillimetre

interface Paper {
  /** The printed text line by line, with a space for every empty column. */
  lines: string[]
  /** The contents of the printed bar codes. */
  codes: string[]
  /** Unknown commands, and texts or bar codes that don't fit. A real printer prints rubbish for them. */
  mistakes: string[]
  /** How far the paper has moved, in dots. */
  length: number
  svg: string
}

const columnWidth = 12
const defaultLineHeight = 30
const textHeight = 24
const tabWidth = 8 * columnWidth

const barFormats: Partial<Record<number, string>> = { 65: 'UPC', 67: 'EAN13', 68: 'EAN8', 69: 'CODE39', 73: 'CODE128' }

const createBarPattern = (code: string, format: string | undefined) => {
  const drawing: { encodings?: { data: string }[] } = {}
  JsBarcode(drawing, code, { format, flat: true, valid: () => {} })
  return drawing.encodings?.map(({ data }) => data).join('') ?? ''
}

const openingBrace = 0x7b

/** In Code 128 data, "{" and a letter select a character set. In set C each byte stands for two digits. */
const decodeBarcodeData = (data: number[]) => {
  if (data[0] !== openingBrace) return String.fromCharCode(...data)
  const rest = [...data]
  let code = ''
  let isPaired = false
  for (let byte = rest.shift(); byte !== undefined; byte = rest.shift()) {
    const set = byte === openingBrace ? rest.shift() : undefined
    if (set !== undefined && set !== openingBrace) isPaired = set === 0x43
    else code += isPaired ? String(byte).padStart(2, '0') : String.fromCharCode(byte)
  }
  return code
}

const escapeXml = (text: string) => text.replace(/[&<>]/g, sign => `&#${sign.charCodeAt(0)};`)

const toHex = (...bytes: number[]) => bytes.map(byte => byte.toString(16).padStart(2, '0')).join(' ')

/** Draws what a receipt printer makes of the bytes: GBK text, tabs every eight columns, and commands for the layout and for bar codes. */
export const printOn = (paperKind: PaperKind | `${PaperKind}`, bytes: Uint8Array): Paper => {
  const { headWidth, labelHeight }: Roll = rolls[paperKind]
  const rows: { x: number, text: string }[][] = [[]]
  const codes: string[] = []
  const mistakes: string[] = []
  const shapes: string[] = []
  let x = 0
  let y = 0
  let position = 0
  let indent = 0
  let lineHeight = defaultLineHeight
  /** The width of the letters; 1 is normal. */
  let textScale = 1
  let isChinese = true
  let barHeight = 162
  let barWidth = 3

  const nextByte = () => bytes[position++] ?? 0
  const feed = (dots = lineHeight) => { x = indent; y += dots; rows.push([]) }
  const drawText = (text: string, wide: number) => {
    if (x + wide * textScale > headWidth) feed()
    if (labelHeight && y % (labelHeight + labelGap) + textHeight > labelHeight) mistakes.push(`${text} between two labels`)
    rows.at(-1)?.push({ x, text })
    shapes.push(`<text x="${x}" y="${y + 22}" font-size="${(wide === columnWidth ? 20 : 24) * textScale}">${escapeXml(text)}</text>`)
    x += wide * textScale
  }
  const reportMistake = (mistake: string) => {
    mistakes.push(mistake)
    drawText('▯', 2 * columnWidth)
  }

  const printBars = () => {
    const kind = nextByte()
    // The preview also draws data that are still arriving, so the 0 that ends the bar code can be missing.
    const length = kind < 65 ? Math.max(0, bytes.indexOf(0, position) - position) : nextByte()
    const data = [...bytes.subarray(position, position + length)]
    const code = decodeBarcodeData(data)
    position += kind < 65 ? length + 1 : length
    const bars = createBarPattern(code, data[0] === openingBrace && data[1] === 0x42 ? 'CODE128B' : barFormats[kind < 65 ? kind + 65 : kind])
    if (!bars || x + bars.length * barWidth > headWidth) return reportMistake(`bars of ${code}`)
    if (labelHeight && y % (labelHeight + labelGap) + barHeight > labelHeight) mistakes.push(`${code} between two labels`)
    for (const { index, 0: run } of bars.matchAll(/1+/g)) {
      shapes.push(`<rect x="${x + index * barWidth}" y="${y}" width="${run.length * barWidth}" height="${barHeight}"/>`)
    }
    codes.push(code)
    feed(barHeight)
  }

  const commands: Partial<Record<string, () => void>> = {
    '1b 40': () => {
      indent = x = 0
      lineHeight = defaultLineHeight
      textScale = 1
    },
    '1b 24': () => { x = nextByte() + 256 * nextByte() },
    '1b 64': () => { for (let lines = nextByte(); lines > 0; lines--) feed() },
    '1b 33': () => { lineHeight = nextByte() },
    '1b 4a': () => feed(nextByte()),
    '1c 26': () => { isChinese = true },
    '1c 2e': () => { isChinese = false },
    '1d 21': () => { textScale = (nextByte() >> 4) + 1 },
    '1d 4c': () => { indent = x = nextByte() + 256 * nextByte() },
    '1d 68': () => { barHeight = nextByte() },
    '1d 77': () => { barWidth = nextByte() },
    // Position and font of the digits below a bar code: their values are skipped.
    '1d 48': nextByte,
    '1d 66': nextByte,
    '1d 6b': printBars,
  }

  while (position < bytes.length) {
    const byte = nextByte()
    if (byte === 0x0a) feed()
    else if (byte === 0x09) x = (Math.floor(x / tabWidth) + 1) * tabWidth
    else if (byte === 0x0d || byte === 0) continue
    else if (byte === 0x1b || byte === 0x1c || byte === 0x1d) {
      const name = toHex(byte, nextByte())
      const run = commands[name]
      if (run) run()
      else reportMistake(name)
    } else if (byte < 0x20) reportMistake(toHex(byte))
    else if (byte < 0x80 || !isChinese) drawText(String.fromCharCode(byte), columnWidth)
    else {
      const letter = new TextDecoder('gbk').decode(Uint8Array.of(byte, nextByte()))
      if (letter.includes('\uFFFD')) reportMistake(toHex(byte))
      else drawText(letter, 2 * columnWidth)
    }
  }

  const lines = rows.map(row => row.reduce((line, { x, text }) => {
    const columns = line.replace(/[^\x20-\x7e]/g, '  ').length
    return line + ' '.repeat(Math.max(0, Math.round(x / columnWidth) - columns)) + text
  }, ''))
  const height = y + 2 * defaultLineHeight
  const margin = labelHeight ? (labelWidth - headWidth) / 2 : 16
  const backgrounds = labelHeight
    ? Array.from({ length: Math.ceil(y / (labelHeight + labelGap)) }, (_, place) =>
        `<rect x="${-margin}" y="${place * (labelHeight + labelGap)}" width="${labelWidth}" height="${labelHeight}" rx="16" fill="#fff"/>`)
    : [`<rect x="-16" y="-16" width="${headWidth + 32}" height="${height + 32}" fill="#fff"/>`]
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-margin} -16 ${headWidth + 2 * margin} ${height + 32}" `
    + `width="${(headWidth + 2 * margin) / 1.6}" `
    + `font-family="'Noto Sans Mono CJK SC', 'Noto Sans CJK SC', monospace" xml:space="preserve" style="background: #bbb">`
    + `${backgrounds.join('')}${shapes.join('')}</svg>`
  return { lines, codes, mistakes, length: y, svg }
}
