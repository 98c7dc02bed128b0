/** The EAN-13 check digit of the twelve characters before it; 0 where they aren't all digits. */
export const checkDigit = (code: string) => {
  const sum = [...code].reduce((total, digit, at) => total + Number(digit) * (at % 2 ? 3 : 1), 0)
  return (10 - sum % 10) % 10 || 0
}

/** American codes have 12 digits. Fields for codes add one at their end, and some scanners a 0 before them. */
const barCodeVariants = (digits: string) => [digits, `${digits}${checkDigit(digits)}`, `0${digits}`]

/**
 * The bar codes under which goods may stand whose code a scanner reads, that one first:
 * the writings of an American code are all the same.
 */
export const equivalentBarCodes = (scanned: string) => {
  const code = scanned.trim()
  const american = [code, code.slice(0, 12), code.slice(1)].filter(digits => /^\d{12}$/.test(digits) && barCodeVariants(digits).includes(code))
  return [...new Set([code, ...american.flatMap(barCodeVariants)])]
}
