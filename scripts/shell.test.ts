import { spawnSync } from 'node:child_process'
import { copyFileSync, cpSync, mkdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { extract } from 'tar'
import { expect, test } from 'vitest'
import { createTestFolder } from '#server/testing/testServer.ts'
import { Version } from '#src/runtime/settings.ts'

/**
 * Creates a new native project, and runs `scripts/shell.ts` twice in it, as when the app is copied there twice. Returns a
 * function that reads a file of the project.
 */
const createNativeProject = async (platform: 'android' | 'ios', template: string, web: string) => {
  const folder = createTestFolder()
  mkdirSync(join(folder, platform, web), { recursive: true })
  await extract({ file: `node_modules/@capacitor/cli/assets/${template}.tar.gz`, cwd: join(folder, platform) })
  copyFileSync('index.html', join(folder, platform, web, 'index.html'))
  cpSync('public', join(folder, 'public'), { recursive: true })
  for (let time = 0; time < 2; time++) {
    const { status, stderr } = spawnSync(process.execPath, [resolve('scripts/shell.ts')], {
      cwd: folder, env: { ...process.env, CAPACITOR_PLATFORM_NAME: platform, API_URL: 'https://shop.example/salesapi/' }, encoding: 'utf8',
    })
    expect([status, stderr]).toEqual([0, ''])
  }
  return (file: string) => readFileSync(join(folder, platform, file), 'utf8')
}

test('a native project gets the app\'s version, and an iPhone asks for permissions in its own language', async () => {
  const android = await createNativeProject('android', 'android-template', 'app/src/main/assets/public')
  expect(android('app/build.gradle')).toContain(`versionName "${Version.slice(1)}"`)

  const ios = await createNativeProject('ios', 'ios-spm-template', 'App/App/public')
  const project = ios('App/App.xcodeproj/project.pbxproj')
  expect(project.match(/(?<=MARKETING_VERSION = ).*(?=;)/g)).toEqual([Version.slice(1), Version.slice(1)])
  // Xcode needs four entries for a file: the file itself, its use as a resource, and a list entry for each of these.
  expect(project.match(/^.*InfoPlist\.xcstrings/gm)).toHaveLength(4)
  const { localizations } = JSON.parse(ios('App/App/InfoPlist.xcstrings')).strings.NSCameraUsageDescription
  expect(
    Object.entries<{ stringUnit: { value: string } }>(localizations).map(([tag, { stringUnit }]) => [tag, stringUnit.value.slice(0, 10)]),
  ).toEqual([
    ['zh-Hans', '用于扫描货品条码，拍'], ['zh-Hant', '用於掃描貨品條碼，拍'], ['en', 'To scan ba'], ['vi', 'Để quét mã'], ['ug', 'مال تاياقچ'],
  ])
})
