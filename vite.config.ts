import { join, resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Rolldown } from 'vite'

/** Whether the sign-in page can't be drawn without a module. */
const isForSignIn = (id: string, modules: Rolldown.ChunkingContext) => {
  const needed = new Set(['src/main.ts', 'src/pages/login/login.vue'].map(file => resolve(file)))
  for (const module of needed) for (const imported of modules.getModuleInfo(module)?.importedIds ?? []) needed.add(imported)
  return needed.has(id)
}

/** Whether the page of customers who follow a link to their sale is made of a module. */
const isForGuests = (id: string, modules: Rolldown.ChunkingContext) => {
  const own = resolve('src/guests')
  const needed = new Set([join(own, 'main.ts')])
  for (const module of needed) for (const imported of modules.getModuleInfo(module)?.importedIds ?? []) needed.add(imported)
  return needed.has(id) && !id.startsWith(own)
}

export default defineConfig({
  plugins: [vue()],
  base: './',
  cacheDir: process.env.VITE_CACHE ?? '.cache/vite',
  build: {
    outDir: process.env.DIST ?? 'dist',
    emptyOutDir: true,
    target: ['ios15', 'chrome100'],
    reportCompressedSize: false,
    modulePreload: false,
    rolldownOptions: {
      input: { index: 'index.html', checkOrder: 'checkOrder.html' },
      output: {
        codeSplitting: {
          groups: [
            // They load nothing else of the app.
            { debugName: 'base', name: (id, modules) => isForGuests(id, modules) ? 'base' : null, priority: 1 },
            { debugName: 'first', name: (id, modules) => isForSignIn(id, modules) ? 'first' : null },
            // What many pages share comes in one file, not in dozens that a page would wait for.
            { name: 'shared', minShareCount: 8 },
          ],
        },
      },
    },
  },
})
