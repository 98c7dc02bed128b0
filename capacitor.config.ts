import { execSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import type { CapacitorConfig } from '@capacitor/cli'

const webDir = process.env.DIST ?? 'dist'
// Without a built app, a new native project would stay empty and get no permissions.
if (!existsSync(`${webDir}/index.html`)) execSync('npx vite build --logLevel warn', { stdio: 'inherit' })

/** Settings for the native apps, which are made for the phones' app stores. */
export default {
  appId: 'com.vantrel.app',
  appName: 'Vantrel',
  webDir,
} satisfies CapacitorConfig
