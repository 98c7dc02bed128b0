import { execFileSync } from 'node:child_process'

/** Builds the app that people get. In this process it would become another one: Vue's compiler goes by the tests' own NODE_ENV. */
export const buildWebApp = (folder: string, settings: NodeJS.ProcessEnv = {}) =>
  execFileSync(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'], {
    env: { ...process.env, NODE_ENV: 'production', DIST: folder, VITE_CACHE: '.cache/e2e/vite', ...settings }, stdio: 'inherit',
  })
