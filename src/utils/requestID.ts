/** Names a new entry, so that the server knows it again when it comes twice. Works on plain http too. */
export const newRequestID = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
