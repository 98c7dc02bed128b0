import JsBarcode from 'jsbarcode'

/**
 * Draws a bar code in the format Code 128; `width` and `height` are in pixels. If the format can't encode the code, the
 * canvas stays empty.
 */
export const barcode = (canvas: HTMLCanvasElement, code: string, width: number, height: number) => {
  canvas.width = 0
  JsBarcode(canvas, code, { format: 'CODE128', displayValue: false, margin: 0, width: 3, height: height * 3, valid: () => {} })
  canvas.style.width = `${width}px`
  canvas.style.height = `${height}px`
}
