import { execFileSync } from 'node:child_process'

/** Builds the app for production. This needs a process of its own, since Vue's compiler reads NODE_ENV, which is `test` in this one. */
export const buildWebApp = (folder: string, settings: NodeJS.ProcessEnv = {}) =>
  execFileSync(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'], {
    env: { ...process.env, NODE_ENV: 'production', DIST: folder, VITE_CACHE: '.cache/e2e/vite', ...settings }, stdio: 'inherit',
  })
