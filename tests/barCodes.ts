import { readFileSync } from 'node:fs'
import JsBarcode from 'jsbarcode'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'

/** Empty if no code can be read. */
export const readBarcode = async (picture: Uint8Array) => {
  prepareZXingModule({ overrides: { wasmBinary: readFileSync('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm').buffer } })
  return (await readBarcodes(picture))[0]?.text ?? ''
}

export const createBarcodeSvg = (code: string, format: string) => {
  const drawing: { encodings?: { data: string }[] } = {}
  JsBarcode(drawing, code, { format, flat: true })
  const bars = [...drawing.encodings?.[0]?.data ?? ''].map((bar, x) => bar === '1' ? `<path d="M${x * 2} 0h2v90h-2z"/>` : '')
  return `<svg width="200" height="90">${bars.join('')}</svg>`
}
