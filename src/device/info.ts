export interface Info {
  readonly platform: 'ios' | 'android' | 'other'
  /** The model's name as far as the browser tells it. */
  readonly model: string
  readonly windowWidth: number
  readonly windowHeight: number
}

/** Tablets of Apple call themselves a Mac; no Mac has a touch screen. */
export const readPhone = (userAgent: string, touchPoints: number): Pick<Info, 'platform' | 'model'> => {
  const apple = /iPhone|iPad|iPod/.exec(userAgent)?.[0]
  if (apple) return { platform: 'ios', model: apple }
  if (userAgent.includes('Macintosh') && touchPoints > 1) return { platform: 'ios', model: 'iPad' }
  const android = /Android[^;)]*(?:; ([^;)]+))?/.exec(userAgent)
  if (android) return { platform: 'android', model: android[1]?.replace(/ Build\/.*/, '') ?? '' }
  return { platform: 'other', model: '' }
}

export const info: Info = {
  ...readPhone(globalThis.navigator?.userAgent ?? '', globalThis.navigator?.maxTouchPoints ?? 0),
  get windowWidth() { return innerWidth },
  get windowHeight() { return innerHeight },
}
