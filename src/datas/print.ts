import type { PrintBarcode } from '#model/print.ts'
import { post } from '#src/datas/http.ts'

/**
 * The server converts texts to bytes for a printer, as Base64. A text is sent between quotes, and its own special characters
 * aren't escaped.
 */
export const httpPrint = {
  StringToUnicode: (text: string) => post<string>('/StringToUnicode', `"${text}"`),
  /** The reply has one element for each write to the printer. */
  StringToNnicodeList: (text: string) => post<string[]>('/stringtonnicodelist', `"${text}"`),
  StringToBnicode: (barcode: PrintBarcode) => post<string>('/stringcodebar/nleft/unicode', barcode),
}
