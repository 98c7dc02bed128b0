import { bluetooth, type Bluetooth } from '#src/device/bluetooth.ts'
import { clipboard, type Clipboard } from '#src/device/clipboard.ts'
import { info, type Info } from '#src/device/info.ts'
import { exitApp } from '#src/device/exitApp.ts'
import { permissions, type Permissions } from '#src/device/permissions.ts'
import { phone, type Phone } from '#src/device/phone.ts'
import { pictures, type Pictures } from '#src/device/pictures.ts'
import { scanner, type Scanner } from '#src/device/scanner.ts'
import { secrets, type Secrets } from '#src/device/secrets.ts'
import { sharing, type Sharing } from '#src/device/sharing.ts'
import { wechat, type WeChat } from '#src/device/wechat.ts'

/** Functions of the phone. They never throw an error: the result says if something was cancelled, refused or isn't available. */
export interface Device {
  bluetooth: Bluetooth
  clipboard: Clipboard
  info: Info
  leave: () => void
  permissions: Permissions
  phone: Phone
  pictures: Pictures
  scanner: Scanner
  secrets: Secrets
  sharing: Sharing
  wechat: WeChat
}

declare global {
  /** Tests replace functions of the phone here before the app starts. */
  var vantrelDevice: Partial<Device> | undefined
}

export const device: Device = {
  bluetooth, clipboard, info, leave: exitApp, permissions, phone, pictures, scanner, secrets, sharing, wechat,
  ...globalThis.vantrelDevice,
}
