/** Decodes Base64. Joined texts may hold padding in their middle: "=" and foreign characters count as zero bits there. */
export const ToArrayBuffer = (text: string) => {
  const padding = text.slice(-2).split('=').length - 1
  const bytes = atob(text.replace(/[^A-Za-z0-9+/]/g, 'A'))
  return Uint8Array.from(bytes, byte => byte.charCodeAt(0)).buffer.slice(0, bytes.length - padding)
}
