import { expect, it } from 'vitest'
import { isInsideApp, platformOf } from '#src/device/info.ts'

it.for([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18_1 like Mac OS X) AppleWebKit/605.1.15', 5, 'ios'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/18.1 Safari/605.1.15', 5, 'ios'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/18.1 Safari/605.1.15', 0, 'other'],
  ['Mozilla/5.0 (Linux; Android 14; 23049RAD8C Build/UKQ1.230804.001; wv) AppleWebKit/537.36', 5, 'android'],
  ['Mozilla/5.0 (Android 14; Mobile; rv:132.0) Gecko/132.0 Firefox/132.0', 5, 'android'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36', 10, 'other'],
] as const)('the browser "%s" with %i touch points runs on the platform "%s"', ([userAgent, touchPoints, platform]) => {
  expect(platformOf(userAgent, touchPoints)).toBe(platform)
})

it.for([
  [
    'Mozilla/5.0 (Linux; Android 12; V2057A; wv) AppleWebKit/537.36 Chrome/112.0.0.0 XWEB/1120 MMWEBSDK/20230504 Mobile Safari/537.36 MicroMessenger/8.0.37',
    true,
  ],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148 Zalo iOS/24.06', true],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1.15 Mobile/21F79 [FBAN/FBIOS;FBAV/468.0.0.37]', true],
  ['Mozilla/5.0 (Linux; U; Android 13; zh-cn) AppleWebKit/537.36 Chrome/109.0 MQQBrowser/14.6 Mobile Safari/537.36', false],
  ['Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/130.0.0.0 Mobile Safari/537.36', false],
] as const)('the browser "%s" is inside another app: %s', ([userAgent, expected]) => {
  expect(isInsideApp(userAgent)).toBe(expected)
})
