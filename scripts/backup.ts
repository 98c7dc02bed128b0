import { createWriteStream, globSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { pipeline } from 'node:stream/promises'
import { create } from 'tar'
import { markAsBackup } from '#server/serving/restoredBackup.ts'
import { dataDir } from '#server/settings.ts'

/** Packs records and pictures into one file, also while the server runs. */
const backUp = async (file: string) => {
  // What a backup left that was killed would fill the disk.
  for (const staleCopy of globSync('backup-*.db*', { cwd: dataDir })) {
    if (Date.now() - statSync(join(dataDir, staleCopy)).mtimeMs > 86_400_000) rmSync(join(dataDir, staleCopy))
  }
  const copy = `backup-${process.pid}.db`
  // What lies there is a rest, or was laid there to catch the books.
  rmSync(`${file}.part`, { force: true })
  try {
    new DatabaseSync(join(dataDir, 'store.db'), { readOnly: true, timeout: 5000 }).prepare('vacuum into ?').run(join(dataDir, copy))
    markAsBackup(join(dataDir, copy))
    // The pictures come second: what the records name is there already.
    const archive = create({
      gzip: true,
      cwd: dataDir,
      onWriteEntry: entry => { if (entry.path === copy) entry.path = 'store.db' },
    }, [copy, 'uploadfile'])
    await pipeline(archive, createWriteStream(`${file}.part`, { flags: 'wx' }))
    renameSync(`${file}.part`, file)
  } finally {
    for (const leftover of [join(dataDir, copy), `${file}.part`]) rmSync(leftover, { force: true })
  }
}

const [file] = process.argv.slice(2)
// The file holds all of the store's books.
process.umask(0o077)
try {
  if (!file) throw new Error('name the file: npm run backup -- store.tgz')
  await backUp(file)
  console.log(`The data in ${dataDir} is kept in ${file}`)
} catch (error) {
  console.error(`Nothing of ${dataDir} was kept: ${error instanceof Error ? error.message : String(error)}`)
  process.exitCode = 1
}
