import { spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** A folder that is deleted after the test. */
export const createTestFolder = () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-'))
  // On Windows, files can't be deleted while a process that is about to end still uses them.
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }))
  return folder
}

/** Starts the store server in a process of its own, which ends with the test. */
export const startServerProcess = async (folder: string, settings: Record<string, string>) => {
  const server = spawn(process.execPath, ['server/main.ts'], {
    env: { ...process.env, PORT: '0', DATA_DIR: folder, DIST: folder, ...settings },
  })
  const exited = new Promise(resolve => server.on('exit', resolve))
  onTestFinished(async () => {
    server.kill()
    await exited
  })
  let log = ''
  const url = await new Promise<string>((resolve, reject) => {
    const read = (part: Buffer) => {
      log += part
      const found = /http:\/\/localhost:\d+/.exec(log)
      if (found) resolve(found[0])
    }
    server.stdout.on('data', read)
    server.stderr.on('data', read)
    server.on('exit', () => reject(new Error(log)))
  })
  return {
    url,
    readLog: () => log,
    kill: () => server.kill('SIGKILL'),
    stop: () => {
      server.kill()
      return exited
    },
  }
}
