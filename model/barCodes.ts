/** The EAN-13 check digit of the twelve characters before it; 0 where they aren't all digits. */
export const checkDigit = (code: string) => {
  const sum = [...code].reduce((total, digit, at) => total + Number(digit) * (at % 2 ? 3 : 1), 0)
  return (10 - sum % 10) % 10 || 0
}

/**
 * The bar codes under which goods may stand whose code a scanner reads, the likeliest first. American codes have 12 digits:
 * a field for codes adds one at their end, and other scanners a 0 before them.
 */
export const readAs = (scanned: string) => {
  const code = scanned.trim()
  return /^\d{12}$/.test(code) ? [code, `${code}${checkDigit(code)}`, `0${code}`] : [code]
}
