export interface Info {
  readonly platform: 'ios' | 'android' | 'other'
}

/** Tablets of Apple call themselves a Mac; no Mac has a touch screen. */
export const platformOf = (userAgent: string, touchPoints: number): Info['platform'] => {
  if (/iPhone|iPad|iPod/.test(userAgent) || userAgent.includes('Macintosh') && touchPoints > 1) return 'ios'
  return userAgent.includes('Android') ? 'android' : 'other'
}

export const info: Info = { platform: platformOf(globalThis.navigator?.userAgent ?? '', globalThis.navigator?.maxTouchPoints ?? 0) }
