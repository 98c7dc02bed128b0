/** More than a handful of calculations can lose of a fraction, and less than any figure here holds. */
const roundingTolerance = 2 ** -50

/**
 * Rounds to so many decimals, halves upwards. 1.5 × 2.01 is 3.015, but a computer that counts in
 * halves and quarters gets a hair less: without giving it back, half a cent would be lost.
 */
export const round = (value: number, decimals = 2) => {
  const scaled = value * 10 ** decimals
  return Math.round(scaled + Math.abs(scaled) * roundingTolerance) / 10 ** decimals + 0
}

/** Rounds an amount of money: phones and the store server do it here and nowhere else. */
export const cents = (amount: number) => round(amount)

/** Where nobody pays in cents, sums have none from here on. */
export const minSumWithoutCents = 10_000
