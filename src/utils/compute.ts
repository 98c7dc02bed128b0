import Big from 'big.js'

const toBig = (value: number | string | undefined) => new Big(Number.isFinite(Number(value)) ? Number(value) : 0)

/** Exact arithmetic of decimals: 0.1 × 3 is 0.3. What is no number counts as 0. */
export const multiplication = (a: number | string | undefined, b: number | string | undefined) => toBig(a).times(toBig(b)).toNumber()

export const sum = (values: (number | string | undefined)[]) =>
  values.reduce<Big>((total, value) => total.plus(toBig(value)), new Big(0)).toNumber()
