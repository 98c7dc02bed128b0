/** A mobile number as it is dialled at home: 11 digits that begin with 1 in China, 10 that begin with 0 in Vietnam. */
export const isMobile = (number: string) => /^(1\d{10}|0\d{9})$/.test(number)

/** The digits of a number without the country's 86 or 84 before them. */
export const withoutCountryCode = (digits: string) => digits.replace(/^(00)?86(?=1\d{10}$)/, '').replace(/^(00)?840?(?=[35789]\d{8}$)/, '0')
