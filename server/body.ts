const unquote = (text: string) => /^(["'])([\s\S]*)\1$/.exec(text)?.[2] ?? text

/** Phones send JSON, but also bare numbers, and texts in double quotes, in single ones or in none. */
export const readBody = (raw: string, asText = false): unknown => {
  if (asText) return unquote(raw)
  try {
    return JSON.parse(raw)
  } catch {
    return unquote(raw)
  }
}
