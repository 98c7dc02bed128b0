import { showToast } from 'vant/es/toast'
import { fillTxt, translateTxt } from '#src/app/language.ts'
import { device } from '#src/device/device.ts'
import type { Permission } from '#src/device/permissions.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The phone's last reply for each kind of permission; 1 = granted. */
    permission: Partial<Record<string, number>>
  }
}

interface Tip {
  title: string
  tips: string
  permission: Permission[]
}

const tipsConfig: Record<'CAMERA' | 'CAMERA_STORAGE', Tip> = txt({
  CAMERA: { title: '相机权限', tips: '用于扫描货品条码、拍摄头像和货品图片', permission: ['camera'] },
  CAMERA_STORAGE: { title: '相机和存储权限', tips: '用于扫描货品条码，拍摄或从相册选择头像、货品和单据图片', permission: ['camera', 'album'] },
})

/** Asks the phone for permissions. A notice explains what they are for, unless the phone replies immediately. */
const requestPermission = async ({ title, tips, permission }: Tip) => {
  let explainer: ReturnType<typeof showToast> | undefined
  const tipTimer = setTimeout(() => {
    const message = `${fillTxt('{}使用说明：', translateTxt(title))}\n${translateTxt(tips)}`
    explainer = showToast({ message, duration: 0, overlay: true, position: 'top', wordBreak: 'break-word' })
  }, 100)
  const granted = await device.permissions.request(...permission)
  clearTimeout(tipTimer)
  explainer?.close()
  return granted
}

/**
 * Every use of the camera or the album goes through this: `onGranted` runs once the phone allows it. Resolves to the result of
 * `onGranted`, or to undefined after a refusal, when a dialog offers to open the phone's settings.
 */
export const showView = async <T>(kind: keyof typeof tipsConfig, onGranted: () => T): Promise<Awaited<T> | undefined> => {
  const tip = tipsConfig[kind]
  if (device.info.platform !== 'ios' && storage.get('permission')?.[kind] !== 1) {
    const granted = await requestPermission(tip)
    storage.set('permission', { ...storage.get('permission'), [kind]: granted ? 1 : 0 })
    if (!granted) {
      const content = fillTxt('您已禁止{},如需要使用请设置！', translateTxt(tip.title))
      if (await showModal({ title: '', content, confirmText: translateTxt('去设置') })) await device.permissions.openSettings()
      return undefined
    }
  }
  return await onGranted()
}
