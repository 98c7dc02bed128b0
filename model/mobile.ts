/** A mobile number as it is dialled at home: 11 digits that begin with 1 in China, 10 that begin with 0 in Vietnam. */
export const isMobile = (number: string) => /^(1\d{10}|0\d{9})$/.test(number)
