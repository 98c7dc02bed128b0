/** A name that nothing else bears, such as that by which the server knows an entry again when it comes twice. Works on plain http too. */
export const newID = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
