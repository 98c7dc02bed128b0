import { Media } from '@capacitor-community/media'
import { App } from '@capacitor/app'
import { Share } from '@capacitor/share'
import { translateTxt } from '#src/app/language.ts'
import { choose } from '#src/components/choose.ts'
import { openPhoneSettings } from '#src/device/bluetooth.ts'
import { device } from '#src/device/device.ts'
import { pictures } from '#src/device/pictures.ts'
import { appLink } from '#src/device/sharing.ts'
import { Title } from '#src/runtime/settings.ts'

const isAndroid = device.info.platform === 'android'

/** The app's own album, in which Android stores its pictures. */
const ensureAlbum = async () => {
  // This fails if the album exists already.
  await Media.createAlbum({ name: Title }).catch(() => {})
  return `${(await Media.getAlbumsPath()).path}/${Title}`
}

/** Inside a phone shell some functions of the browser don't work. This replaces them by those of the phone. */
export const installPhoneFunctions = () => {
  device.leave = () => { void App.exitApp() }
  device.permissions = { ...device.permissions, openSettings: openPhoneSettings }
  device.sharing = {
    share: ({ title, path, url = appLink(path) }) => Share.share({ title, url }).then(() => true, () => false),
  }
  device.pictures = {
    ...pictures,
    async save(path, name) {
      try {
        await Media.savePhoto({ path, fileName: name.replace(/\.\w+$/, ''), albumIdentifier: isAndroid ? await ensureAlbum() : undefined })
        return true
      } catch {
        return false
      }
    },
  }
  if (!isAndroid) return
  // Shells on Android open either the camera or the album, so the user has to choose first. iPhones ask by themselves.
  device.pictures.choose = async count => {
    const camera = await choose([{ text: translateTxt('拍照'), value: true }, { text: translateTxt('从相册选择'), value: false }])
    return camera === undefined ? [] : pictures.choose(count, camera)
  }
  void App.addListener('backButton', ({ canGoBack }) => canGoBack ? history.back() : App.minimizeApp())
}
