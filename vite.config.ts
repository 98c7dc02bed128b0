import { resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { defineConfig, normalizePath, type Plugin, type Rolldown } from 'vite'

/** All modules that some of them can't do without, those included. Worked out once: a build asks for each module. */
const neededBy = (...files: string[]) => {
  let needed: Set<string> | undefined
  return (modules: Rolldown.ChunkingContext) => {
    if (needed) return needed
    needed = new Set(files.map(file => normalizePath(resolve(file))))
    for (const module of needed) for (const imported of modules.getModuleInfo(module)?.importedIds ?? []) needed.add(imported)
    return needed
  }
}
const forSignIn = neededBy('src/main.ts', 'src/pages/login/login.vue')
/** The page of customers who follow a link to their sale. */
const forGuests = neededBy('src/guests/main.ts')
const guests = normalizePath(resolve('src/guests'))

/**
 * Where a file's first line asks for it, newer browsers ready its functions while it comes, beside the page. All others ready each one
 * as it is needed first: people wait for that.
 */
const readyFunctions: Plugin = {
  name: 'ready-functions',
  generateBundle: {
    order: 'post',
    handler(_, files) {
      for (const file of Object.values(files)) if (file.type === 'chunk') file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
    },
  },
}

export default defineConfig({
  plugins: [vue(), readyFunctions],
  base: './',
  cacheDir: process.env.VITE_CACHE ?? '.cache/vite',
  build: {
    outDir: process.env.DIST ?? 'dist',
    emptyOutDir: true,
    license: true,
    target: ['ios15', 'chrome100'],
    reportCompressedSize: false,
    modulePreload: false,
    rolldownOptions: {
      input: { index: 'index.html', checkOrder: 'checkOrder.html' },
      output: {
        codeSplitting: {
          groups: [
            // They load nothing else of the app.
            { debugName: 'base', name: (id, modules) => forGuests(modules).has(id) && !id.startsWith(guests) ? 'base' : null, priority: 1 },
            { debugName: 'first', name: (id, modules) => forSignIn(modules).has(id) ? 'first' : null },
            // What many pages share comes in one file, not in dozens that a page would wait for.
            { name: 'shared', minShareCount: 8 },
          ],
        },
      },
    },
  },
})
