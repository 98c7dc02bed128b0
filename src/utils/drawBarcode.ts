import JsBarcode from 'jsbarcode'

/** Draws a code as Code 128 bars, so many pixels wide and high; a code that has no such bars leaves the canvas blank. */
export const barcode = (canvas: HTMLCanvasElement, code: string, width: number, height: number) => {
  canvas.width = 0
  JsBarcode(canvas, code, { format: 'CODE128', displayValue: false, margin: 0, width: 3, height: height * 3, valid: () => {} })
  canvas.style.width = `${width}px`
  canvas.style.height = `${height}px`
}
