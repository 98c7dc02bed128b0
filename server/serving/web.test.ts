import { copyFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fastify } from 'fastify'
import { expect, test } from 'vitest'
import { serveWeb, withSettings } from '#server/serving/web.ts'
import { createTestFolder } from '#server/testing/testServer.ts'

test.each(['index.html', 'checkOrder.html'])('%s contains the settings unchanged, and no setting can add a script to the page', file => {
  const settings = { CompanyName: '</script><script>alert(1)</script> $& \\' }
  const page = withSettings(readFileSync(file, 'utf8'), settings)
  expect(JSON.parse(/<script id="settings"[^>]*>(.*?)<\/script>/.exec(page)?.[1] ?? '')).toEqual(settings)
})

test('only iOS 15 gets `unsafe-eval`, which its bar code reader needs', async () => {
  const folder = createTestFolder()
  copyFileSync('index.html', join(folder, 'index.html'))
  const app = fastify()
  serveWeb(app, folder, folder, {})
  const mayRunTexts = async (system: string) => {
    const { headers } = await app.inject({ url: '/', headers: { 'user-agent': `Mozilla/5.0 (${system}) AppleWebKit/605.1.15` } })
    return / 'unsafe-eval'/.test(String(headers['content-security-policy']))
  }
  expect(await mayRunTexts('iPhone; CPU iPhone OS 15_8_3 like Mac OS X')).toBe(true)
  expect(await mayRunTexts('iPhone; CPU iPhone OS 16_0 like Mac OS X')).toBe(false)
  expect(await mayRunTexts('Macintosh; Intel Mac OS X 10_15_7')).toBe(false)
})

test.each([
  ['shop.example', 'http://shop.example/icon-512.png'],
  ['shop.example/"><script>', 'http://shop.example/%22%3E%3Cscript%3E/icon-512.png'],
  ['"><script>', 'icon-512.png'],
  ['shop"onload=alert(1)', 'http://shop&quot;onload=alert(1)/icon-512.png'],
])('a page requested with the Host header %s has the link preview picture %s', async (host, picture) => {
  const folder = createTestFolder()
  copyFileSync('checkOrder.html', join(folder, 'checkOrder.html'))
  const app = fastify()
  serveWeb(app, folder, folder, {})
  const { body } = await app.inject({ url: '/checkOrder.html', headers: { host } })
  expect(/og:image" content="(.*?)">/.exec(body)?.[1]).toBe(picture)
})

test.each([
  ['localhost:8080', '192.168.1.20'],
  ['127.0.0.1:8080', '192.168.1.20'],
  ['192.168.1.20:8080', undefined],
  ['shop.example', undefined],
])('only the app that is opened on the server itself shows an address for other phones (opened at %s, address %s)', async (host, address) => {
  const folder = createTestFolder()
  copyFileSync('index.html', join(folder, 'index.html'))
  const app = fastify()
  serveWeb(app, folder, folder, { NetworkAddress: '192.168.1.20' })
  const { body } = await app.inject({ url: '/', headers: { host } })
  expect(JSON.parse(/<script id="settings"[^>]*>(.*?)<\/script>/.exec(body)?.[1] ?? '')).toEqual({ NetworkAddress: address })
})
