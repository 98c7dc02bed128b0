import { existsSync } from 'node:fs'
import { routes } from '#src/runtime/routes.ts'

/** Lists which pages are built and which routes still open the plain page that says so. */
const paths = Object.keys(routes).filter(path => !routes[path]?.redirect && !routes[path]?.isEmpty)
const built = paths.filter(path => existsSync(`src/${path}.vue`))

for (const path of paths) console.log(built.includes(path) ? 'built  ' : 'missing', path)
console.log(`${built.length} of ${paths.length} pages are built`)
