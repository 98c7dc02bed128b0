import Big from 'big.js'

const toBig = (value: number | string | undefined) => new Big(Number.isFinite(Number(value)) ? Number(value) : 0)

/** Calculates with exact decimals: 0.1 × 3 is 0.3. Values that aren't numbers count as 0. */
export const multiplication = (a: number | string | undefined, b: number | string | undefined) => toBig(a).times(toBig(b)).toNumber()

export const sum = (values: (number | string | undefined)[]) =>
  values.reduce<Big>((total, value) => total.plus(toBig(value)), new Big(0)).toNumber()
