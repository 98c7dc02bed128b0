import { spawn } from 'node:child_process'
import { createServer } from 'vite'
import { withSettings } from '#server/serving/web.ts'
import { appSettings, port } from '#server/settings.ts'

/** The app with live reload, and behind it the store server, which starts again when its files change. */
const storePort = port + 1
const storeServer = spawn(process.execPath, ['--watch', 'server/main.ts'], {
  stdio: ['inherit', 'pipe', 'inherit'],
  env: { ...process.env, PORT: String(storePort) },
})
process.on('exit', () => storeServer.kill())
// It names the address at which it listens; people open the app before it.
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
