import { gzipSync } from 'node:zlib'
import { build, type Rolldown } from 'vite'
import type { Row } from './row.ts'

const firstPages = ['/index.html', '/src/pages/login/login.vue']
const maxKilobytes = 150

/** Measures the scripts and styles that a phone loads before it shows the sign-in page, gzipped. */
export const measureFirstVisitSize = async (): Promise<Row> => {
  const built = await build({ logLevel: 'warn', build: { write: false } })
  if (!('output' in built)) throw new Error('one build was asked for')
  const { output } = built
  const chunks = output.filter(file => file.type === 'chunk')
  const firstFiles = new Set<string>()
  const addWithImports = ({ fileName, imports, viteMetadata }: Rolldown.OutputChunk) => {
    if (firstFiles.has(fileName)) return
    firstFiles.add(fileName)
    for (const style of viteMetadata?.importedCss ?? []) firstFiles.add(style)
    for (const chunk of chunks) if (imports.includes(chunk.fileName)) addWithImports(chunk)
  }
  for (const chunk of chunks) if (firstPages.some(page => chunk.facadeModuleId?.endsWith(page))) addWithImports(chunk)

  const bytes = output
    .filter(({ fileName }) => firstFiles.has(fileName))
    .map(file => gzipSync(file.type === 'chunk' ? file.code : file.source).length)
  const size = bytes.reduce((sum, more) => sum + more, 0) / 1024
  return {
    title: 'the first visit: script and styles, gzipped',
    measured: `${size.toFixed(0)} KB in ${bytes.length} files`,
    target: `at most ${maxKilobytes} KB`,
    isReached: size <= maxKilobytes,
  }
}
