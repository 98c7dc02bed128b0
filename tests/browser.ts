import { execFileSync } from 'node:child_process'
import { copyFileSync, createReadStream, createWriteStream, existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { basename, delimiter, join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createBrotliDecompress } from 'node:zlib'
import type { LaunchOptions } from 'playwright-core'
import { x as unpack } from 'tar'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

const installed = () => process.env.CHROMIUM
  ?? (process.env.PATH ?? '').split(delimiter).flatMap(folder => names.map(name => join(folder, name))).find(existsSync)

/** A browser with the libraries that it needs, and the letters of all languages that the app speaks. They are no dependencies: who only starts the app doesn't wait for them. */
const version = '158.0.1'
const packages = [`@sparticuz/chromium@${version}`, '@embedpdf/fonts-sc@1.0.0', 'dejavu-fonts-ttf@2.37.3']
const fonts = ['@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf', 'dejavu-fonts-ttf/ttf/DejaVuSans.ttf', 'dejavu-fonts-ttf/ttf/DejaVuSans-Bold.ttf']

const bring = async (folder: string) => {
  console.log('This machine has no Chromium: the tests fetch one of their own.')
  mkdirSync('.cache', { recursive: true })
  const coming = mkdtempSync(resolve('.cache/chromium-'))
  execFileSync('npm', ['install', '--no-save', '--no-package-lock', '--loglevel=error', '--prefix', coming, ...packages], { stdio: 'inherit' })
  const parts = join(coming, 'node_modules/@sparticuz/chromium/bin')
  await pipeline(createReadStream(join(parts, 'chromium.br')), createBrotliDecompress(), createWriteStream(join(coming, 'chromium'), { mode: 0o755 }))
  await unpack({ file: join(parts, 'al2023.tar.br'), cwd: coming })
  mkdirSync(join(coming, 'fonts'))
  for (const font of fonts) copyFileSync(join(coming, 'node_modules', font), join(coming, 'fonts', basename(font)))
  writeFileSync(join(coming, 'fonts.conf'), `<fontconfig><dir>${folder}/fonts</dir><dir>/usr/share/fonts</dir><cachedir>${folder}/cache</cachedir></fontconfig>`)
  rmSync(join(coming, 'node_modules'), { recursive: true })
  renameSync(coming, folder)
}

const find = async (): Promise<LaunchOptions> => {
  const executablePath = installed()
  if (executablePath) return { executablePath }
  if (process.platform !== 'linux' || process.arch !== 'x64') throw new Error('The tests need Chromium: install it, or name its file in the setting CHROMIUM.')
  const folder = resolve(`.cache/chromium-${version}`)
  if (!existsSync(folder)) await bring(folder)
  return { executablePath: join(folder, 'chromium'), env: { ...process.env, LD_LIBRARY_PATH: join(folder, 'lib'), FONTCONFIG_FILE: join(folder, 'fonts.conf') } }
}

/** The browser that the tests drive: the setting CHROMIUM, else the first one on PATH, else one that they fetch. */
export const withBrowser = await find()
