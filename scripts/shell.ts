import { copyFileSync, existsSync, globSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { withSettings } from '#server/serving/web.ts'
import { appSettings, chosenZone } from '#server/settings.ts'
import { Version } from '#src/runtime/settings.ts'
import { languageMap as english } from '#src/static/lang/en_US.ts'
import { languageMap as vietnamese } from '#src/static/lang/vi_VN.ts'
import { languageMap as traditional } from '#src/static/lang/zh_TW.ts'
import { languageMap as uyghur } from '#src/static/lang/zh_UEY.ts'
import { txt } from '#src/utils/txt.ts'

/*
 * Completes a native project each time that the app is copied into it: version, permissions, icons, and the URL of the store
 * server. Permissions that the project already has stay unchanged, so that their texts can be edited by hand.
 */

const version = Version.replace('v', '')
const brand = '#1eb6a7'
/** A picture of one pixel in the brand's colour. */
const brandPixel = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR42mOQ27YcAAJxAXymG0j9AAAAAElFTkSuQmCC', 'base64')

const editFile = (file: string, edit: (text: string) => string) => writeFileSync(file, edit(readFileSync(file, 'utf8')))

/** Inserts the entries whose names aren't in the file yet, before the last `closingTag`. */
const insertMissingEntries = (file: string, closingTag: string, entries: Record<string, string>) => editFile(file, text => {
  const missing = Object.entries(entries).flatMap(([name, entry]) => text.includes(name) ? [] : [entry])
  const at = text.lastIndexOf(closingTag)
  return text.slice(0, at) + missing.map(entry => `${entry}\n`).join('') + text.slice(at)
})

const completeAndroidProject = () => {
  const main = 'android/app/src/main'
  const permissionEntry = (name: string, more = '') => ({
    [`android.permission.${name}"`]: `    <uses-permission android:name="android.permission.${name}"${more} />`,
  })
  insertMissingEntries(`${main}/AndroidManifest.xml`, '</manifest>', {
    ...permissionEntry('CAMERA'),
    'android.hardware.camera"': '    <uses-feature android:name="android.hardware.camera" android:required="false" />',
    'IMAGE_CAPTURE': '    <queries><intent><action android:name="android.media.action.IMAGE_CAPTURE" /></intent></queries>',
    // The app searches for printers, not for the phone's location. Older phones need the location permissions for both.
    ...permissionEntry('BLUETOOTH_SCAN', ' android:usesPermissionFlags="neverForLocation"'),
    ...permissionEntry('BLUETOOTH_CONNECT'),
    ...permissionEntry('ACCESS_COARSE_LOCATION', ' android:maxSdkVersion="30"'),
    ...permissionEntry('ACCESS_FINE_LOCATION', ' android:maxSdkVersion="30"'),
  })
  // The phone's backup in the cloud would contain the user's sign-in.
  editFile(`${main}/AndroidManifest.xml`, text => text.replace('android:allowBackup="true"', 'android:allowBackup="false"'))

  editFile('android/app/build.gradle', text => text.replace(/(?<=versionName )"[^"]*"/, `"${version}"`))

  const res = `${main}/res`
  mkdirSync(`${res}/drawable-nodpi`, { recursive: true })
  copyFileSync('public/icon-full.png', `${res}/drawable-nodpi/icon.png`)
  for (const icon of globSync(`${res}/mipmap-anydpi-v26/*.xml`)) {
    writeFileSync(icon, `<adaptive-icon xmlns:android="http://schemas.android.com/apk/res/android">
  <background><color android:color="${brand}" /></background>
  <foreground><inset android:drawable="@drawable/icon" android:inset="16.7%" /></foreground>
</adaptive-icon>
`)
  }
  for (const icon of globSync(`${res}/mipmap-*dpi/ic_launcher{,_round}.png`)) copyFileSync('public/icon-192.png', icon)
  for (const splash of globSync(`${res}/drawable*/splash.png`)) rmSync(splash)
  writeFileSync(
    `${res}/drawable/splash.xml`,
    `<shape xmlns:android="http://schemas.android.com/apk/res/android"><solid android:color="${brand}" /></shape>\n`,
  )
  return `${main}/assets/public`
}

/** The reasons that an iPhone shows when it asks for a permission. */
const permissionReasons = txt({
  NSCameraUsageDescription: '用于扫描货品条码，拍摄头像、货品和单据图片',
  NSPhotoLibraryUsageDescription: '用于从相册选择头像、货品和单据图片',
  NSPhotoLibraryAddUsageDescription: '用于把单据和推广图片保存到相册',
  NSBluetoothAlwaysUsageDescription: '用于连接蓝牙打印机，打印单据和标签',
})

/** The file in which an iPhone finds these reasons in its own language. */
const translationsFile = 'InfoPlist.xcstrings'
const translationsByTag: Record<string, Readonly<Record<string, string>>> = {
  'zh-Hans': {}, 'zh-Hant': traditional, 'en': english, 'vi': vietnamese, 'ug': uyghur,
}

/** The reasons in simplified Chinese come from the project, where they may have been edited by hand. */
const translatePermissionReasons = (plist: string) => Object.fromEntries(Object.entries(permissionReasons).map(([name, text]) => {
  const storedText = new RegExp(`<key>${name}</key>\\s*<string>([^<]*)`).exec(plist)?.[1]
  const localizations = Object.entries(translationsByTag)
    .map(([tag, pack]) => [tag, { stringUnit: { state: 'translated', value: pack[text] ?? storedText } }])
  return [name, { localizations: Object.fromEntries(localizations) }]
}))

/** An Xcode project lists each of its files in four places. */
const addTranslationsFile = (project: string) => {
  const [used, file] = ['56414E5452454C0000000001', '56414E5452454C0000000002']
  return project
    .replace(
      '/* End PBXBuildFile section */',
      `\t\t${used} /* ${translationsFile} in Resources */ = {isa = PBXBuildFile; fileRef = ${file} /* ${translationsFile} */; };\n$&`,
    )
    .replace(
      '/* End PBXFileReference section */',
      `\t\t${file} /* ${translationsFile} */ = {isa = PBXFileReference; lastKnownFileType = text.json.xcstrings; `
      + `path = ${translationsFile}; sourceTree = "<group>"; };\n$&`,
    )
    .replace(/^\t+\w+ \/\* Info\.plist \*\/,\n/m, `$&\t\t\t\t${file} /* ${translationsFile} */,\n`)
    .replace(/^\t+\w+ \/\* Assets\.xcassets in Resources \*\/,\n/m, `$&\t\t\t\t${used} /* ${translationsFile} in Resources */,\n`)
    .replace(/^\t+Base,\n/m, `$&${Object.keys(translationsByTag).filter(tag => tag !== 'en').map(tag => `\t\t\t\t"${tag}",\n`).join('')}`)
}

const completeIosProject = () => {
  const main = 'ios/App/App'
  editFile(`${main}.xcodeproj/project.pbxproj`, text =>
    (text.includes(translationsFile) ? text : addTranslationsFile(text)).replace(/(?<=MARKETING_VERSION = )[^;]*/g, version))
  insertMissingEntries(`${main}/Info.plist`, '</dict>', {
    ...Object.fromEntries(Object.entries(permissionReasons).map(([name, text]) => [name, `\t<key>${name}</key>\n\t<string>${text}</string>`])),
    // Languages in which the iPhone shows its own menus within the app.
    CFBundleLocalizations: `\t<key>CFBundleLocalizations</key>\n`
      + `\t<array>${Object.keys(translationsByTag).map(tag => `<string>${tag}</string>`).join('')}</array>`,
  })
  if (!existsSync(`${main}/${translationsFile}`)) {
    writeFileSync(`${main}/${translationsFile}`, JSON.stringify({
      sourceLanguage: 'en',
      strings: translatePermissionReasons(readFileSync(`${main}/Info.plist`, 'utf8')),
      version: '1.0',
    }, null, 2))
  }
  const pictures = `${main}/Assets.xcassets`
  copyFileSync('public/icon-full.png', `${pictures}/AppIcon.appiconset/AppIcon-512@2x.png`)
  for (const splash of globSync(`${pictures}/Splash.imageset/*.png`)) writeFileSync(splash, brandPixel)
  return `${main}/public`
}

const { CAPACITOR_PLATFORM_NAME: platform, API_URL = '' } = process.env
const webFolder = platform === 'android' ? completeAndroidProject() : platform === 'ios' ? completeIosProject() : undefined
if (webFolder) {
  editFile(`${webFolder}/index.html`, html => withSettings(html, { ...appSettings(), TimeZone: chosenZone, NetworkAddress: undefined }))
  if (!API_URL.startsWith('https://')) {
    console.warn('This app finds no store server yet. Name yours, and copy the app again: API_URL=https://shop.example/salesapi/ npm run shell sync')
  }
}
