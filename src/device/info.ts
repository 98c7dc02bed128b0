export interface Info {
  readonly platform: 'ios' | 'android' | 'other'
  /** The page stands inside another app, mostly a chat: its browser takes no downloads, and often has neither camera nor Bluetooth. */
  readonly isInsideApp: boolean
}

/** Tablets of Apple call themselves a Mac; no Mac has a touch screen. */
export const platformOf = (userAgent: string, touchPoints: number): Info['platform'] => {
  if (/iPhone|iPad|iPod/.test(userAgent) || userAgent.includes('Macintosh') && touchPoints > 1) return 'ios'
  return userAgent.includes('Android') ? 'android' : 'other'
}

export const isInsideApp = (userAgent: string) => /; wv\)|MicroMessenger|QQ\/|DingTalk|Zalo|FBAN|FBAV/.test(userAgent)

const { userAgent = '', maxTouchPoints = 0 } = globalThis.navigator ?? {}

/** A phone shell is an app of its own, which can do what the phone can. */
export const info: Info = { platform: platformOf(userAgent, maxTouchPoints), isInsideApp: isInsideApp(userAgent) && !globalThis.Capacitor }
