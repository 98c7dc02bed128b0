import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, mkdirSync, readFileSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createTestFolder } from '#server/testing/testServer.ts'

/**
 * Starts a server that replies like the store server, and returns its process id. Its port is only in the environment of its
 * process, where the update has to find it.
 */
const startServer = async () => {
  const free = createServer().listen(0)
  await once(free, 'listening')
  const address = free.address()
  free.close()
  const PORT = typeof address === 'object' ? String(address?.port) : ''
  const server = spawn(
    process.execPath,
    ['-e', 'http.createServer((_, answer) => answer.end("{}")).listen(process.env.PORT, () => console.log())'],
    { env: { PORT } },
  )
  onTestFinished(() => { server.kill() })
  await once(server.stdout, 'data')
  return server.pid
}

interface UpdateConditions {
  /** The release in each folder before the update. */
  releases?: Record<string, string>
  /** The release that `git pull` brings. */
  pulledRelease?: string
  /** `git pull` can't merge a file that was edited in the shop. */
  hasConflict?: boolean
  /** The name of a command that fails. */
  failingCommand?: string
  freeKilobytes?: number
  /** A folder within the program's folder that contains the store's data, so that the update must refuse to start. */
  dataFolder?: string
}

/**
 * Runs `scripts/update.sh` with fake system commands. Returns its exit code, the number of server starts, and the release in
 * each folder afterwards. The release "mute" never replies.
 */
const runUpdate = async ({
  releases = { 'vantrel': 'second', 'vantrel.old': 'first' },
  pulledRelease = 'third',
  hasConflict = false,
  failingCommand,
  freeKilobytes = 2e6,
  dataFolder,
}: UpdateConditions) => {
  const folder = createTestFolder()
  const write = (path: string, text: string, mode = 0o644) => {
    mkdirSync(join(folder, path, '..'), { recursive: true })
    writeFileSync(join(folder, path), text)
    chmodSync(join(folder, path), mode)
  }
  for (const [place, release] of Object.entries(releases)) {
    write(`${place}/release`, release)
    write(`${place}/scripts/update.sh`, readFileSync('scripts/update.sh', 'utf8'))
    mkdirSync(join(folder, place, 'node_modules/.bin'), { recursive: true })
    symlinkSync(process.execPath, join(folder, place, 'node_modules/.bin/node'))
  }
  if (dataFolder) write(`vantrel/${dataFolder}/store.db`, '')
  write('starts', '')
  const commands = {
    git: `case $1 in pull) printf ${pulledRelease} > release;; -C) cat $2/release;; *) exit ${Number(hasConflict)};; esac`,
    npm: '',
    npx: '',
    df: `echo ${freeKilobytes}`,
    seq: 'echo 1 2 3 4 5 6',
    sleep: '',
    systemctl: `if [ $1 = restart ]; then printf . >> ${folder}/starts; `
      + `elif [ $(cat ${folder}/vantrel/release) != mute ]; then echo ${await startServer()}; fi`,
  }
  for (const [name, command] of Object.entries(commands)) write(`bin/${name}`, `#!/bin/sh\n${name === failingCommand ? 'exit 1' : command}`, 0o755)

  const { status } = spawnSync('sh', [join(folder, 'vantrel/scripts/update.sh')], {
    env: { ...process.env, PATH: `${folder}/bin:${process.env.PATH}` },
  })
  const places = readdirSync(folder).filter(place => place.startsWith('vantrel'))
  return {
    status, starts: readFileSync(join(folder, 'starts'), 'utf8').length,
    ...Object.fromEntries(places.map(place => [place, readFileSync(join(folder, place, 'release'), 'utf8')])),
  }
}

const unchangedResult = { 'status': 1, 'starts': 0, 'vantrel': 'second', 'vantrel.old': 'first' }

test.skipIf(process.platform !== 'linux').each<[string, UpdateConditions, object]>([
  ['replaces the running version, and keeps that one as the old version', {},
    { 'status': 0, 'starts': 1, 'vantrel': 'third', 'vantrel.old': 'second' }],
  ['that brings nothing new keeps the version before the running one', { pulledRelease: 'second' },
    { 'status': 0, 'starts': 1, 'vantrel': 'second', 'vantrel.old': 'first' }],
  ['to a version that doesn\'t reply brings back the last one', { pulledRelease: 'mute' }, { ...unchangedResult, starts: 2 }],
  ['after an interrupted one brings back the last version if the new one doesn\'t reply',
    { releases: { 'vantrel': 'mute', 'vantrel.last': 'second', 'vantrel.old': 'first' } }, { ...unchangedResult, starts: 1 }],
  ['after an interrupted one completes that one first', { releases: { 'vantrel': 'second', 'vantrel.last': 'first' } },
    { 'status': 0, 'starts': 1, 'vantrel': 'third', 'vantrel.old': 'second' }],
  ['changes nothing if `git pull` fails', { failingCommand: 'git' }, unchangedResult],
  ['changes nothing if an edited file can\'t be merged', { hasConflict: true }, unchangedResult],
  ['changes nothing if the packages can\'t be installed', { failingCommand: 'npm' }, unchangedResult],
  ['changes nothing if the app can\'t be built', { failingCommand: 'npx' }, unchangedResult],
  ['changes nothing if the disk has too little space', { freeKilobytes: 9e5 }, unchangedResult],
  ['changes nothing if the data are in the program\'s folder', { dataFolder: 'shop' }, unchangedResult],
])('an update %s', async (_name, conditions, expectedResult) => {
  expect(await runUpdate(conditions)).toEqual(expectedResult)
})
