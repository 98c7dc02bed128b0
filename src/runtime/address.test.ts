import { expect, test } from 'vitest'
import { pageUrl, parseUrl } from '#src/runtime/address.ts'

test('a value in a page\'s URL is read back unchanged, whatever characters it holds', () => {
  const txt = 'x&hover=1 #?/张 100%'
  expect(parseUrl(pageUrl('/pages/goods/goods', { txt, none: undefined, n: 0 })))
    .toEqual({ path: 'pages/goods/goods', options: { txt, n: '0' } })
})

test.each([
  ['/pages/index/billing/billing?hover=0&&saleButtonTag=2', 'pages/index/billing/billing', { hover: '0', saleButtonTag: '2' }],
  ['pages/store/store', 'pages/store/store', {}],
  ['/pages/a/b?bad=%E4%', 'pages/a/b', { bad: '%E4%' }],
])('the URL "%s" is split into its path and query', (url, path, options) => {
  expect(parseUrl(url)).toEqual({ path, options })
})
