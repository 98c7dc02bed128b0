import { spawn } from 'node:child_process'
import { createServer } from 'vite'
import { withSettings } from '#server/serving/web.ts'
import { appSettings, port } from '#server/settings.ts'

/** Runs the app with live reload. The store server runs behind it on the next port, and restarts when its files change. */
const storePort = port + 1
const storeServer = spawn(process.execPath, ['--watch', 'server/main.ts'], {
  stdio: ['inherit', 'pipe', 'inherit'],
  env: { ...process.env, PORT: String(storePort) },
})
process.on('exit', () => storeServer.kill())
// The store server prints its own URL, but people should open the app in front of it: print the app's port instead.
storeServer.stdout.on('data', output => process.stdout.write(String(output).replaceAll(`:${storePort}`, `:${port}`)))

const vite = await createServer({
  server: {
    port,
    strictPort: true,
    host: true,
    proxy: Object.fromEntries(['/salesapi', '/referrer'].map(path => [path, `http://localhost:${storePort}`])),
  },
  plugins: [
    { name: 'settings', transformIndexHtml: html => withSettings(html, appSettings()) },
    { name: 'printer', transformIndexHtml: () => [{ tag: 'script', attrs: { type: 'module', src: '/tests/printer/preview.ts' } }] },
  ],
})
await vite.listen()
