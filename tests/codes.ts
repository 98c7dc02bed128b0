import { readFileSync } from 'node:fs'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'

/** What the code in a picture says; empty when it can't be read. */
export const readCode = async (picture: Uint8Array) => {
  prepareZXingModule({ overrides: { wasmBinary: readFileSync('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm').buffer } })
  return (await readBarcodes(picture))[0]?.text ?? ''
}
