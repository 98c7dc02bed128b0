import { spawnSync } from 'node:child_process'
import { chmodSync, cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '#server/testing/testProcess.ts'

/** Updates a program by commands that only write down where they ran; one of them may fail. */
const update = (failing = '', data = false) => {
  const folder = testFolder()
  const [program, commands] = [join(folder, 'vantrel'), join(folder, 'bin')]
  for (const made of [join(program, 'scripts'), commands, ...data ? [join(program, 'data')] : []]) mkdirSync(made, { recursive: true })
  cpSync('scripts/update.sh', join(program, 'scripts/update.sh'))
  for (const name of ['git', 'npm', 'npx', 'systemctl']) {
    writeFileSync(join(commands, name), `#!/bin/sh\necho ${name} "$@" >> ran\n${name === failing ? 'exit 1' : ''}`)
    chmodSync(join(commands, name), 0o755)
  }
  const { status } = spawnSync('sh', [join(program, 'scripts/update.sh')], { env: { ...process.env, PATH: `${commands}:${process.env.PATH}` } })
  const ran = join(program, 'ran')
  return { status, ran: existsSync(ran) ? readFileSync(ran, 'utf8').trim().split('\n') : [], old: existsSync(`${program}.old`) }
}

test('an update takes the place of the running program once it is ready', () => {
  expect(update()).toEqual({ status: 0, ran: ['git pull', 'npm ci', 'npx vite build', 'systemctl restart vantrel'], old: true })
})

test.each([['git', false], ['npm', false], ['npx', false], ['', true]] as const)('an update that fails leaves the running program alone (%s fails, data in its folder: %s)', (failing, data) => {
  expect(update(failing, data)).toEqual({ status: 1, ran: [], old: false })
})
