import { resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { defineConfig, normalizePath, type Plugin, type Rolldown } from 'vite'

/**
 * Finds the files and all modules that they import, directly or indirectly. Computed only once, because the build asks again
 * for each module.
 */
const findModulesFor = (...files: string[]) => {
  let needed: Set<string> | undefined
  return (modules: Rolldown.ChunkingContext) => {
    if (needed) return needed
    needed = new Set(files.map(file => normalizePath(resolve(file))))
    for (const module of needed) for (const imported of modules.getModuleInfo(module)?.importedIds ?? []) needed.add(imported)
    return needed
  }
}
const findSignInModules = findModulesFor('src/main.ts', 'src/pages/login/login.vue')
/** Modules for the page that customers see when they follow a link to their sale. */
const findGuestModules = findModulesFor('src/guests/main.ts')
const guestFolder = normalizePath(resolve('src/guests'))

/**
 * If the first line of a file asks for it, newer browsers compile its functions while it is still loading. Otherwise each
 * function is compiled when it is first called, and users have to wait.
 */
const compileFunctionsEarly: Plugin = {
  name: 'ready-functions',
  generateBundle: {
    order: 'post',
    handler(_, files) {
      for (const file of Object.values(files)) if (file.type === 'chunk') file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
    },
  },
}

export default defineConfig({
  plugins: [vue(), compileFunctionsEarly],
  base: './',
  cacheDir: process.env.VITE_CACHE ?? '.cache/vite',
  build: {
    outDir: process.env.DIST ?? 'dist',
    emptyOutDir: true,
    license: { fileName: 'license.md' },
    target: ['ios15', 'chrome100'],
    reportCompressedSize: false,
    modulePreload: false,
    rolldownOptions: {
      input: { index: 'index.html', checkOrder: 'checkOrder.html' },
      output: {
        codeSplitting: {
          groups: [
            // Customers who follow a link to their sale load this file, and nothing else of the app.
            { debugName: 'base', name: (id, modules) => findGuestModules(modules).has(id) && !id.startsWith(guestFolder) ? 'base' : null, priority: 1 },
            { debugName: 'first', name: (id, modules) => findSignInModules(modules).has(id) ? 'first' : null },
            // Modules that many pages share go into one file, so that a page doesn't wait for dozens.
            { name: 'shared', minShareCount: 8 },
          ],
        },
      },
    },
  },
})
