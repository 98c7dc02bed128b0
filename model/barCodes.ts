/** The last digit of an EAN-13 bar code, calculated from the twelve before it; 0 if these aren't all digits. */
export const calculateCheckDigit = (code: string) => {
  const sum = [...code].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 3 : 1), 0)
  return (10 - sum % 10) % 10 || 0
}

/** An American bar code has 12 digits. Input fields append a check digit to it, and some scanners put a 0 before it. */
const barCodeVariants = (digits: string) => [digits, `${digits}${calculateCheckDigit(digits)}`, `0${digits}`]

/** All forms in which the scanned bar code may be stored, the scanned form first. American codes have several forms. */
export const equivalentBarCodes = (scanned: string) => {
  const code = scanned.trim()
  const american = [code, code.slice(0, 12), code.slice(1)].filter(digits => /^\d{12}$/.test(digits) && barCodeVariants(digits).includes(code))
  return [...new Set([code, ...american.flatMap(barCodeVariants)])]
}
