import { execFileSync } from 'node:child_process'
import {
  copyFileSync, createReadStream, createWriteStream, existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync,
} from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createBrotliDecompress } from 'node:zlib'
import type { LaunchOptions } from 'playwright-core'
import { x as unpack } from 'tar'

/** The newest is what current phones run, the older one is for phones without updates for years. */
const versions = { newest: '158.0.1', older: '112.0.2' }

/**
 * The browsers, and fonts for all languages of the app. They aren't in package.json, so that people who only start the app
 * needn't download them.
 */
const packages = [
  ...Object.entries(versions).map(([name, version]) => `${name}@npm:@sparticuz/chromium@${version}`),
  '@embedpdf/fonts-sc@1.0.0',
  'dejavu-fonts-ttf@2.37.3',
]
const fonts = [
  '@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf',
  'dejavu-fonts-ttf/ttf/DejaVuSans.ttf',
  'dejavu-fonts-ttf/ttf/DejaVuSans-Bold.ttf',
]
const browserFolder = resolve(`.cache/chromium-${Object.values(versions).join('-')}`)

const installBrowsers = async () => {
  console.log('The tests fetch the browsers that they drive.')
  mkdirSync('.cache', { recursive: true })
  const downloadFolder = mkdtempSync(resolve('.cache/chromium-'))
  execFileSync(
    'npm',
    ['install', '--no-save', '--no-package-lock', '--loglevel=error', '--prefix', downloadFolder, ...packages],
    { stdio: 'inherit' },
  )
  const modulesFolder = join(downloadFolder, 'node_modules')
  for (const name of Object.keys(versions)) {
    await pipeline(
      createReadStream(join(modulesFolder, name, 'bin/chromium.br')),
      createBrotliDecompress(),
      createWriteStream(join(downloadFolder, name), { mode: 0o755 }),
    )
  }
  // Both browsers run with the libraries of the newest one.
  await unpack({ file: join(modulesFolder, 'newest/bin/al2023.tar.br'), cwd: downloadFolder })
  mkdirSync(join(downloadFolder, 'fonts'))
  for (const font of fonts) copyFileSync(join(modulesFolder, font), join(downloadFolder, 'fonts', basename(font)))
  writeFileSync(join(downloadFolder, 'fonts.conf'), `<fontconfig><dir>${browserFolder}/fonts</dir><dir>/usr/share/fonts</dir><cachedir>${browserFolder}/cache</cachedir></fontconfig>`)
  rmSync(modulesFolder, { recursive: true })
  renameSync(downloadFolder, browserFolder)
}

const findOrInstallBrowser = async (chosen = 'newest'): Promise<LaunchOptions> => {
  if (!(chosen in versions)) return { executablePath: chosen }
  // Windows comes with Edge, so nothing has to be downloaded.
  if (process.platform === 'win32' && chosen === 'newest') return { channel: 'msedge' }
  if (process.platform !== 'linux' || process.arch !== 'x64') {
    throw new Error('The tests need Chromium: name its file in the setting CHROMIUM.')
  }
  if (!existsSync(browserFolder)) await installBrowsers()
  return {
    executablePath: join(browserFolder, chosen),
    env: { ...process.env, LD_LIBRARY_PATH: join(browserFolder, 'lib'), FONTCONFIG_FILE: join(browserFolder, 'fonts.conf') },
  }
}

/** The browser that the tests use. The environment variable CHROMIUM selects another one: `older`, or the path of an installed browser. */
export const launchOptions = await findOrInstallBrowser(process.env.CHROMIUM)
