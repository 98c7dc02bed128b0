/**
 * In relation to the rounded number: larger than the floating-point error of a few calculations, smaller than the last digit
 * of any amount here.
 */
const roundingTolerance = 2 ** -50

/**
 * Rounds halves up. 1.5 × 2.01 is 3.015, but floating-point numbers give slightly less, which would be rounded down to 3.01:
 * so the tolerance is added first.
 */
export const round = (value: number, decimals = 2) => {
  const scaled = value * 10 ** decimals
  return Math.round(scaled + Math.abs(scaled) * roundingTolerance) / 10 ** decimals + 0
}

/** Rounds an amount of money to cents. App and server both use this function, so that their amounts agree. */
export const cents = (amount: number) => round(amount)

/** Where people don't pay in cents, as in Vietnam, amounts from this one on are whole. */
export const minSumWithoutCents = 10_000
