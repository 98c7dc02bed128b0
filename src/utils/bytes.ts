/** Decodes Base64, also of several texts that were joined: "=" and other foreign characters in the middle count as zero bits. */
export const ToArrayBuffer = (base64: string) => {
  const padding = base64.slice(-2).split('=').length - 1
  const bytes = atob(base64.replace(/[^A-Za-z0-9+/]/g, 'A'))
  return Uint8Array.from(bytes, byte => byte.charCodeAt(0)).buffer.slice(0, bytes.length - padding)
}
