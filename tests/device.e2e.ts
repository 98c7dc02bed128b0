/*
 * Tests the device functions (camera scanner, pictures, secrets and Bluetooth printing) in a real
 * browser, without the rest of the app. `beforeAll` builds the device module into a temporary
 * folder, serves it and starts a browser, and the tests then call `device` inside the page through
 * `evaluate`. Cameras are replaced by a film made of screenshots and the printer by a simulation.
 * Values pass between test and page as serialised copies, so functions run in the page can't use
 * variables of the test.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { toString } from 'qrcode'
import { build, preview, type PreviewServer } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Device } from '#src/device/device.ts'
import { launchOptions } from './browser.ts'
import { createBarcodeSvg } from './barCodes.ts'
import { simulatePrinter } from './printer/simulatePrinter.ts'

/**
 * Gives the callbacks of `evaluate` a typed `device`. The variable exists in the browser page,
 * where `index.html` sets it, and not in the test process.
 */
declare global {
  var device: Device
}

let folder: string
let server: PreviewServer
let browser: Browser

const launch = (args: string[] = []) => chromium.launch({ ...launchOptions, args })

/**
 * Also serves as a reload: a second call discards the page's memory but keeps what the browser has
 * stored. The wait is needed because `index.html` imports the module asynchronously.
 */
const openDevicePage = async (page: Page) => {
  await page.goto(server.resolvedUrls?.local[0] ?? '')
  await page.waitForFunction(() => 'device' in globalThis)
}

/**
 * The default is evaluated at the time of the call, when `beforeAll` has set `browser`. A new
 * context per page keeps the stored data of the tests apart.
 */
const newPage = async (from = browser) =>
  (await from.newContext({ permissions: ['camera'], viewport: { width: 375, height: 667 } })).newPage()

/** Opens a page that loads nothing but `src/device/device.ts`. */
const open = async (from = browser) => {
  const page = await newPage(from)
  await openDevicePage(page)
  return page
}

/** Opens a page in a browser whose camera films `pictures` again and again, 30 per second. */
const openWithCamera = async (pictures: Buffer[]) => {
  // JPEG pictures written one after another form an MJPEG film. The film is a launch argument, so
  // a separate browser is started for it, which the caller has to close.
  const videoFile = join(folder, 'film.mjpeg')
  await writeFile(videoFile, Buffer.concat(pictures))
  return open(await launch([
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    `--use-file-for-fake-video-capture=${videoFile}`,
  ]))
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'device-'))
  await writeFile(join(folder, 'index.html'), '<script type="module">globalThis.device = (await import("./device.js")).device</script>')
  // `emptyOutDir: false` protects the `index.html` written just before. The strict entry signature
  // keeps the export `device`, which the build could otherwise drop as unused, and the fixed file
  // name is the one that `index.html` imports.
  await build({
    logLevel: 'error',
    cacheDir: '.cache/e2e/vite',
    build: {
      outDir: folder,
      emptyOutDir: false,
      rolldownOptions: { input: 'src/device/device.ts', preserveEntrySignatures: 'strict', output: { entryFileNames: 'device.js' } },
    },
  })
  server = await preview({ logLevel: 'error', build: { outDir: folder }, preview: { port: 0 } })
  browser = await launch()
})

// If `beforeAll` fails early, the browser or the server may not exist yet, hence the optional
// calls.
afterAll(async () => {
  await browser?.close()
  await server?.close()
  await rm(folder, { recursive: true })
})

const grain = `<svg width="640" height="480" style="position: fixed; inset: 0; opacity: 0.35">
  <filter id="grain"><feTurbulence type="fractalNoise" baseFrequency="0.9"/></filter><rect width="640" height="480" filter="url(#grain)"/></svg>`

// Each case has a name, the markup to film and the expected result. The picture is 640 × 480, so
// its middle is at 320, 240. The QR code, 176 wide and placed at 232, 152, is centred exactly
// there.
test.each([
  [
    'the bar code in the middle of the picture, not one beside it',
    `${createBarcodeSvg('SHELF7', 'CODE128')}
      <div style="position: absolute; left: 220px; top: 195px">${createBarcodeSvg('6901234567892', 'EAN13')}</div>`,
    { result: '6901234567892', scanType: 'EAN_13' },
  ],
  [
    'a QR code in a grainy picture',
    `<div style="position: absolute; left: 232px; top: 152px; width: 176px">
      ${await toString('SF1234567890123', { type: 'svg', margin: 0 })}</div>${grain}`,
    { result: 'SF1234567890123', scanType: 'QR_CODE' },
  ],
])('the camera scanner reads %s, from a video and from a photo', async (_, html, code) => {
  const page = await open()
  await page.setViewportSize({ width: 640, height: 480 })
  await page.setContent(`<body style="margin: 0; background: #fff">${html}`)
  const picture = await page.screenshot({ type: 'jpeg', quality: 95 })

  const cameraPage = await openWithCamera([picture])
  let readerCount = 0
  cameraPage.on('request', request => { if (request.url().includes('.wasm')) readerCount++ })
  for (let scan = 0; scan < 2; scan++) expect(await cameraPage.evaluate(() => device.scanner.scan())).toEqual(code)
  // Each bar code reader takes 3 MB of the page's memory, so all scans share one.
  expect(readerCount).toBe(1)
  await cameraPage.context().browser()?.close()

  // `setContent` had replaced the document, so the device page must be loaded again before it can
  // scan.
  await openDevicePage(page)
  // Only browsers on phones have `capture`, which tells the app that it can take a photo.
  await page.evaluate(() => { HTMLInputElement.prototype.capture = '' })
  const scan = page.evaluate(() => device.scanner.scan())
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '拍照' }).click()
  await (await chooser).setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer: picture })
  expect(await scan).toEqual(code)
})

/** Makes each reading as slow as on an old phone, whether it reads a canvas or the video itself. */
const slowDownReading = () => {
  for (const { prototype } of [CanvasRenderingContext2D, OffscreenCanvasRenderingContext2D]) {
    const { getImageData } = prototype
    prototype.getImageData = function (...area: Parameters<typeof getImageData>) {
      // A busy loop blocks the thread as slow computing does. A timer would leave the page free to
      // go on with other work.
      for (const end = performance.now() + 450; performance.now() < end;);
      return Reflect.apply(getImageData, this, area)
    }
  }
}

test('on a slow phone, the camera scanner also reads a bar code that is out of sight before it has been read', async () => {
  const page = await open()
  await page.setViewportSize({ width: 640, height: 480 })
  const photograph = async (html: string) => {
    await page.setContent(html)
    return page.screenshot({ type: 'jpeg', quality: 95 })
  }
  const [code, nothing] = [await photograph(createBarcodeSvg('6901234567892', 'EAN13')), await photograph('')]
  // At 30 pictures per second the code is visible for a third of a second and then gone for two
  // thirds. One reading takes at least 450 ms, so the code has left the picture before a reading
  // ends.
  const cameraPage = await openWithCamera([...Array<Buffer>(10).fill(code), ...Array<Buffer>(20).fill(nothing)])
  await cameraPage.evaluate(slowDownReading)
  expect(await cameraPage.evaluate(() => device.scanner.scan())).toMatchObject({ result: '6901234567892' })
  await cameraPage.context().browser()?.close()
})

test('the camera scanner says that there is no camera, and can be closed', async () => {
  const page = await open()
  const scan = page.evaluate(() => device.scanner.scan())
  await page.getByRole('alert').getByText('无法使用相机').waitFor()
  await page.getByRole('button', { name: '取消' }).click()
  expect(await scan).toBeUndefined()
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('a large photo is reduced to 1600 × 1200 pixels and less than 1 MB, and can still be read after a reload', async () => {
  const page = await open()
  const [width, height] = [4000, 3000]
  const photo = Buffer.alloc(54 + width * height * 3, 0x55)
  photo.write('BM')
  // Writes the rest of a BMP header by hand: 13 numbers of 4 bytes from offset 2 end at byte 54,
  // where the pixels begin. `1 + (24 << 16)` packs two 16-bit fields, 1 colour plane and 24 bits
  // per pixel. A row has 12,000 bytes, a multiple of 4, so it needs no padding.
  for (const [at, value] of [photo.length, 0, 54, 40, width, height, 1 + (24 << 16), 0, 0, 0, 0, 0, 0].entries()) {
    photo.writeUInt32LE(value, 2 + at * 4)
  }
  const file = join(folder, 'photo.bmp')
  await writeFile(file, photo)
  const chooser = page.waitForEvent('filechooser')
  // Stays pending until the test supplies the file, so it is awaited after `setFiles`.
  const choice = page.evaluate(() => device.pictures.choose(5).then(([file = new Blob()]) => device.pictures.prepare(file)))
  await (await chooser).setFiles(file)
  const picture = await choice
  expect(picture?.size).toBeLessThan(1_048_576)
  await openDevicePage(page)
  expect(await page.evaluate(async path => {
    const { width: wide, height: high } = await createImageBitmap(await device.pictures.read(path) ?? new Blob())
    return [wide, high]
  }, picture?.path ?? '')).toEqual([1600, 1200])
})

test('a secret that the phone stores survives a reload, and isn\'t readable in the browser\'s database', async () => {
  const page = await open()
  await page.evaluate(() => device.secrets.keep('password', 'E10ADC39'))
  await openDevicePage(page)
  expect(await page.evaluate(() => device.secrets.read('password'))).toBe('E10ADC39')
  const stored = await page.evaluate(() => new Promise<string>(resolve => {
    const opening = indexedDB.open('vantrel.secrets')
    opening.onsuccess = () => {
      const reading = opening.result.transaction('sealed').objectStore('sealed').get('password')
      reading.onsuccess = async () => {
        const { key, data } = reading.result
        // Exporting a key that was created as not extractable is rejected, which gives `locked`.
        // The decoder replaces invalid bytes instead of failing, so encrypted data can be searched
        // for the plain text.
        resolve(`${new TextDecoder().decode(data)} ${await crypto.subtle.exportKey('raw', key).catch(() => 'locked')}`)
      }
    }
  }))
  expect(stored).not.toContain('E10ADC39')
  expect(stored).toContain('locked')
  await page.evaluate(() => device.secrets.forget('password'))
  expect(await page.evaluate(() => device.secrets.read('password'))).toBeUndefined()
})

/** Finds a printer, connects, and sends all parts at once, as the app's pages do. */
const print = (page: Page, ...parts: string[]) => page.evaluate(async parts => {
  const { bluetooth } = device
  if (await bluetooth.state() !== 'on') return 'off'
  // Resolves at the first device with the right name and passes over the others. If no such device
  // turns up, the promise stays pending and the test runs into its time limit.
  const deviceId = await new Promise<string>(resolve => bluetooth.search('BlueTooth Printer', ({ deviceId, name }) => {
    if (name === 'BlueTooth Printer') resolve(deviceId)
  }))
  if (!bluetooth.isConnected(deviceId) && !await bluetooth.connect(deviceId)) return 'not connected'
  const characteristic = (await bluetooth.services(deviceId))?.[2]?.characteristics.find(({ write }) => write)
  if (!characteristic) return 'no print service'
  // The writes start together without waiting for one another, so keeping the parts in order is
  // left to `bluetooth.write`.
  const written = await Promise.all(parts.map(part => bluetooth.write(deviceId, characteristic, new TextEncoder().encode(part).buffer)))
  return written.every(Boolean) ? 'printed' : 'failed'
}, parts)

test('the receipt printer is found among other Bluetooth devices', async () => {
  const page = await newPage()
  // The simulation is set up before the device page is loaded, so that the module finds it from
  // the start.
  await simulatePrinter(page, { canSearch: true, deviceNames: ['Watch', 'BlueTooth Printer'] })
  await openDevicePage(page)
  expect(await print(page, 'Receipt')).toBe('printed')
})

test('a receipt in several parts is printed in order; a printer that is off, away or jammed is reported, and works again afterwards', async () => {
  const page = await newPage()
  const printer = await simulatePrinter(page)
  await openDevicePage(page)
  expect(await print(page, 'A longer first part, in several packets', ', then the second')).toBe('printed')
  // The paper holds 32 characters per line. The first part breaks after `several `, and the second
  // continues on the same line as the rest of the first.
  expect((await printer.readPaper()).lines).toEqual(['A longer first part, in several ', 'packets, then the second'])
  await printer.setState('away')
  expect(await print(page, 'x')).toBe('not connected')
  await printer.setState('off')
  expect(await print(page, 'x')).toBe('off')
  await printer.setState('jammed')
  expect(await print(page, 'x')).toBe('failed')
  await printer.setState('ready')
  expect(await print(page, '!')).toBe('printed')
  // Nothing has ended the last line, so the `!` is added to it. The line contains no `x`, which
  // shows that none of the three failed attempts was printed late.
  expect((await printer.readPaper()).lines.at(-1)).toBe('packets, then the second!')
})
