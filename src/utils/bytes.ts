/** Decodes Base64, also of several texts that were joined: "=" and other foreign characters in the middle count as zero bits. */
export const ToArrayBuffer = (text: string) => {
  const padding = text.slice(-2).split('=').length - 1
  const bytes = atob(text.replace(/[^A-Za-z0-9+/]/g, 'A'))
  return Uint8Array.from(bytes, byte => byte.charCodeAt(0)).buffer.slice(0, bytes.length - padding)
}
