import { expect, test } from 'vitest'
import { pageUrl, parseUrl } from '#src/runtime/address.ts'

test('a value arrives as it was, whatever characters it holds', () => {
  const txt = 'x&hover=1 #?/张 100%'
  expect(parseUrl(pageUrl('/pages/a/b', { txt, none: undefined, n: 0 }))).toEqual({ path: 'pages/a/b', options: { txt, n: '0' } })
})

test.each([
  ['/pages/index/billing/billing?hover=0&&saleButtonTag=2', '', 'pages/index/billing/billing', { hover: '0', saleButtonTag: '2' }],
  ['../goods/goods', 'pages/index/index', 'pages/goods/goods', {}],
  ['crud/add?id=3', 'pages/goods/goods', 'pages/goods/crud/add', { id: '3' }],
  ['pages/store/store', 'pages/login/login', 'pages/store/store', {}],
  ['/pages/a/b?bad=%E4%', '', 'pages/a/b', { bad: '%E4%' }],
])('%s opened from "%s"', (url, from, path, options) => {
  expect(parseUrl(url, from)).toEqual({ path, options })
})
