import { z } from 'zod'
import { round } from '#model/rounding.ts'
import { shareOut, sumOf } from '#server/data/amounts.ts'
import { requireProductFieldsOfLine, joinProductNames } from '#server/goods/goodsFields.ts'
import { int, money, num, pictures, quantity, text } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/** The app sends 0 if there is no tracking number. */
export const trackingNumber = text.transform(number => number === '0' ? '' : number)

export const sentLine = z.object({
  OrderProductID: int, ProductID: int, ProductName: text, ProductPic: pictures, BarCode: text, UnitID: int, Spec: text,
  Amount: quantity, Price: num, IsTyped: z.coerce.boolean().optional(), TotalPrice: money, TotalPriceFinal: num, Desc: text,
})

export type SentLine = z.infer<typeof sentLine>

/** Quantities and prices are stored with four decimals. */
export const roundTo4Decimals = (number: number) => round(number, 4)

/** Returns a function that numbers the new lines of a document. The ids are unique in the store: they begin with the document's number. */
export const createLineIDGenerator = (OrderID: number, linesBefore: readonly { OrderProductID: number }[]) => {
  let last = Math.max(OrderID * 10_000, ...linesBefore.map(({ OrderProductID }) => OrderProductID))
  return () => ++last
}

/**
 * The lines of a document as they are stored. Their final amounts add up to the document's, to the cent, so that reports by
 * product agree with reports by document. A line with quantity 0 has been removed.
 */
export const prepareLines = (
  call: Call,
  OrderID: number,
  sent: readonly SentLine[],
  TotalPriceFinal: number,
  before: readonly SentLine[],
) => {
  const lines = sent.filter(({ Amount }) => Amount !== 0)
  const shares = shareOut(TotalPriceFinal, lines.map(line => line.TotalPriceFinal))
  const nextLineID = createLineIDGenerator(OrderID, before)
  return lines.map((line, index): SentLine => {
    const known = before.find(({ OrderProductID, ProductID }) => OrderProductID === line.OrderProductID && ProductID === line.ProductID)
    const { ProductName, ProductPic, BarCode, UnitID, Spec } = requireProductFieldsOfLine(call, line, known)
    return {
      ...line,
      ProductName, ProductPic, BarCode, UnitID, Spec,
      OrderProductID: known?.OrderProductID ?? nextLineID(),
      Price: roundTo4Decimals(line.Price),
      TotalPriceFinal: shares[index] ?? 0,
    }
  })
}

export const calculateLineTotals = (lines: readonly Pick<SentLine, 'Amount' | 'ProductName'>[]) => ({
  Count: roundTo4Decimals(sumOf(lines, ({ Amount }) => Amount)),
  ProductNames: joinProductNames(lines),
})
