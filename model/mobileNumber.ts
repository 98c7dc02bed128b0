/** Mobile numbers without country code: 11 digits that begin with 1 in China, 10 that begin with 0 in Vietnam. */
export const isMobile = (number: string) => /^(1\d{10}|0\d{9})$/.test(number)

/** Removes the country code of China (86) or Vietnam (84) from a mobile number. Vietnamese numbers then begin with 0. */
export const withoutCountryCode = (digits: string) => digits.replace(/^(00)?86(?=1\d{10}$)/, '').replace(/^(00)?840?(?=[35789]\d{8}$)/, '0')
