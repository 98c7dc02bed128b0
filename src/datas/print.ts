import type { PrintBarcode } from '#model/print.ts'
import { post } from '#src/datas/http.ts'

/** Turns texts into a printer's bytes, as Base64. A text travels between quotes, its own signs unescaped. */
export const httpPrint = {
  StringToUnicode: (text: string) => post<string>('/StringToUnicode', `"${text}"`),
  /** One element for each write to the printer. */
  StringToNnicodeList: (text: string) => post<string[]>('/stringtonnicodelist', `"${text}"`),
  StringToBnicode: (barcode: PrintBarcode) => post<string>('/stringcodebar/nleft/unicode', barcode),
}
