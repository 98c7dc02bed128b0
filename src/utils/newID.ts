/** A unique id, such as the one by which the server recognises a form that is sent twice. Also works on pages without https. */
export const newID = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
