import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, mkdirSync, readFileSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { testFolder } from '#server/testing/testProcess.ts'

/** A server that answers as the store server does; only its own settings tell where. */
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

interface Surroundings {
  /** Which release lies in which folder. */
  releases?: Record<string, string>
  /** The release that `git pull` brings. */
  pulled?: string
  /** A command that fails. */
  failing?: string
  /** Kilobytes on the disk. */
  free?: number
  /** A folder of the program in which the data lie. */
  data?: string
}

/**
 * Runs an update by commands that only pretend; tells which release lies where after it, and how often the server was started.
 * The release "mute" never answers.
 */
const update = async ({
  releases = { 'vantrel': 'second', 'vantrel.old': 'first' },
  pulled = 'third',
  failing,
  free = 2e6,
  data,
}: Surroundings) => {
  const folder = testFolder()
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
  if (data) write(`vantrel/${data}/store.db`, '')
  write('starts', '')
  const commands = {
    git: `if [ $1 = pull ]; then printf ${pulled} > release; else cat $2/release; fi`,
    npm: '',
    npx: '',
    df: `echo ${free}`,
    seq: 'echo 1 2 3 4 5 6',
    sleep: '',
    systemctl: `if [ $1 = restart ]; then printf . >> ${folder}/starts; `
      + `elif [ $(cat ${folder}/vantrel/release) != mute ]; then echo ${await startServer()}; fi`,
  }
  for (const [name, does] of Object.entries(commands)) write(`bin/${name}`, `#!/bin/sh\n${name === failing ? 'exit 1' : does}`, 0o755)

  const { status } = spawnSync('sh', [join(folder, 'vantrel/scripts/update.sh')], {
    env: { ...process.env, PATH: `${folder}/bin:${process.env.PATH}` },
  })
  const places = readdirSync(folder).filter(place => place.startsWith('vantrel'))
  return {
    status, starts: readFileSync(join(folder, 'starts'), 'utf8').length,
    ...Object.fromEntries(places.map(place => [place, readFileSync(join(folder, place, 'release'), 'utf8')])),
  }
}

const untouched = { 'status': 1, 'starts': 0, 'vantrel': 'second', 'vantrel.old': 'first' }

test.skipIf(process.platform !== 'linux').each<[string, Surroundings, object]>([
  ['takes the place of the running program', {}, { 'status': 0, 'starts': 1, 'vantrel': 'third', 'vantrel.old': 'second' }],
  ['that brings nothing leaves the program before this one', { pulled: 'second' },
    { 'status': 0, 'starts': 1, 'vantrel': 'second', 'vantrel.old': 'first' }],
  ['that gives no answer makes way for the last one', { pulled: 'mute' }, { ...untouched, starts: 2 }],
  ['that was cut short gives no answer', { releases: { 'vantrel': 'mute', 'vantrel.last': 'second', 'vantrel.old': 'first' } },
    { ...untouched, starts: 1 }],
  ['that was cut short is finished first', { releases: { 'vantrel': 'second', 'vantrel.last': 'first' } },
    { 'status': 0, 'starts': 1, 'vantrel': 'third', 'vantrel.old': 'second' }],
  ['finds no release', { failing: 'git' }, untouched],
  ['can\'t be installed', { failing: 'npm' }, untouched],
  ['can\'t be built', { failing: 'npx' }, untouched],
  ['has too little room', { free: 9e5 }, untouched],
  ['would leave the data behind', { data: 'shop' }, untouched],
])('an update %s', async (_name, surroundings, after) => {
  expect(await update(surroundings)).toEqual(after)
})
