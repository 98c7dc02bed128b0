import { createWriteStream, globSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { pipeline } from 'node:stream/promises'
import { create } from 'tar'
import { markAsBackup } from '#server/serving/restoredBackup.ts'
import { dataDir } from '#server/settings.ts'

/** Packs the database and the pictures into one file. The server can keep running. */
const backUpDataTo = async (file: string) => {
  // Copies that a killed backup has left would fill the disk, so delete those that are older than a day.
  for (const staleCopy of globSync('backup-*.db*', { cwd: dataDir })) {
    if (Date.now() - statSync(join(dataDir, staleCopy)).mtimeMs > 86_400_000) rmSync(join(dataDir, staleCopy))
  }
  const copy = `backup-${process.pid}.db`
  // A file with this name was left by a killed backup, or another user has put it there to get the data.
  rmSync(`${file}.part`, { force: true })
  try {
    new DatabaseSync(join(dataDir, 'store.db'), { readOnly: true, timeout: 5000 }).prepare('vacuum into ?').run(join(dataDir, copy))
    markAsBackup(join(dataDir, copy))
    // Pack the pictures after the database: then every picture that it names is on disk.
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
// Only the current user may read the backup, because it contains all data of the store.
process.umask(0o077)
try {
  if (!file) throw new Error('name the file: npm run backup -- store.tgz')
  await backUpDataTo(file)
  console.log(`The data in ${dataDir} is kept in ${file}`)
} catch (error) {
  console.error(`Nothing of ${dataDir} was kept: ${error instanceof Error ? error.message : String(error)}`)
  process.exitCode = 1
}
