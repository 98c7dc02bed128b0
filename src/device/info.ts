export interface Info {
  readonly platform: 'ios' | 'android' | 'other'
  /**
   * Whether the page is shown inside another app, mostly a chat. Browsers there can't download files, and often have no
   * camera or Bluetooth.
   */
  readonly isInsideApp: boolean
}

/** iPads call themselves a Mac, but no Mac has a touch screen. */
export const platformOf = (userAgent: string, touchPoints: number): Info['platform'] => {
  if (/iPhone|iPad|iPod/.test(userAgent) || userAgent.includes('Macintosh') && touchPoints > 1) return 'ios'
  return userAgent.includes('Android') ? 'android' : 'other'
}

export const isInsideApp = (userAgent: string) => /; wv\)|MicroMessenger|QQ\/|DingTalk|Zalo|FBAN|FBAV/.test(userAgent)

const { userAgent = '', maxTouchPoints = 0 } = globalThis.navigator ?? {}

/** Inside its own phone shell the app can use the phone's functions, so that doesn't count as another app. */
export const info: Info = { platform: platformOf(userAgent, maxTouchPoints), isInsideApp: isInsideApp(userAgent) && !globalThis.Capacitor }
