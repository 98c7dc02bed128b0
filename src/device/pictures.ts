import SavePictureView from '#src/device/SavePictureView.vue'
import { info } from '#src/device/info.ts'
import { showOverlay } from '#src/device/overlay.ts'
import { tryLoadChunk } from '#src/runtime/loadChunk.ts'
import { interceptBack } from '#src/runtime/backButton.ts'
import { fileTimeout } from '#src/runtime/settings.ts'
import 'vant/es/swipe/index.css'
import 'vant/es/swipe-item/index.css'

/** A picture that isn't on the server yet. Its path contains the whole picture, so it can be shown and stored, and survives a reload. */
interface Picture {
  path: string
  /** In bytes. */
  size: number
}

export interface Pictures {
  /** Lets the user take or choose up to `count` pictures; none if they cancel. With `camera` they take one photo. */
  choose(count?: number, camera?: boolean): Promise<Blob[]>
  /** Makes a chosen picture small enough to be sent; `undefined` if the phone can't show it. */
  prepare(file: Blob): Promise<Picture | undefined>
  /** The picture's bytes, for an upload; `undefined` if it can't be loaded. */
  read(path: string): Promise<Blob | undefined>
  /** Shows pictures over the whole screen; resolves when the user closes them. */
  preview(addresses: string[], start?: number): Promise<void>
  /** Resolves to whether the picture was saved on the phone; to `undefined` if it is only shown, for the user to save it by hand. */
  save(path: string, name: string): Promise<boolean | undefined>
}

/** In pixels. Enough to read a photographed delivery note; the files of a phone's camera are ten times as large. */
const maxSide = 1600
const maxUncompressedSize = 300_000

const toDataUrl = (blob: Blob) => new Promise<string>((resolve, reject) => {
  const reader = new FileReader()
  reader.onload = () => resolve(String(reader.result))
  reader.onerror = () => reject(reader.error)
  reader.readAsDataURL(blob)
})

const compressPicture = async (file: Blob, image: ImageBitmap): Promise<Blob> => {
  if (file.size <= maxUncompressedSize) return file
  const scale = Math.min(1, maxSide / Math.max(image.width, image.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(image.width * scale)
  canvas.height = Math.round(image.height * scale)
  const pen = canvas.getContext('2d')
  if (!pen) return file
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.drawImage(image, 0, 0, canvas.width, canvas.height)
  const smaller = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', 0.8))
  return smaller && smaller.size < file.size ? smaller : file
}

const choosePictureFiles = async (several: boolean, camera: boolean) => {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = 'image/*'
  if (camera) input.setAttribute('capture', 'environment')
  else input.multiple = several
  input.hidden = true
  // Some browsers lose a field for files that isn't on the page before the user has chosen a file.
  document.body.append(input)
  await new Promise(chosen => {
    input.onchange = chosen
    input.oncancel = chosen
    input.click()
  })
  input.remove()
  return [...input.files ?? []]
}

const closeIconUrl = "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' stroke='white' stroke-width='2' stroke-linecap='round'%3E%3Cpath d='M18 6 6 18M6 6l12 12'/%3E%3C/svg%3E"

/** With this the preview can get the focus. Otherwise keys would press buttons behind it. */
const focusable = { tabindex: 0 }

/** Counts the calls of `preview`, so that each can tell whether it is the last one. */
let previews = 0

export const pictures: Pictures = {
  async choose(count = 1, camera = false) {
    const files = await choosePictureFiles(count > 1, camera)
    return files.slice(0, count)
  },

  async prepare(file) {
    try {
      const image = await createImageBitmap(file)
      const picture = await compressPicture(file, image)
      image.close()
      return { path: await toDataUrl(picture), size: picture.size }
    } catch {
      return undefined
    }
  },

  async read(path) {
    try {
      const answer = await fetch(path, { signal: AbortSignal.timeout(fileTimeout) })
      return answer.ok ? await answer.blob() : undefined
    } catch {
      return undefined
    }
  },

  async preview(addresses, start = 0) {
    const previewNumber = ++previews
    // The library's own list of styles would also load a font, only for the closing cross.
    const [vant] = await tryLoadChunk(() => Promise.all([
      import('vant/es/image-preview'), import('vant/es/image-preview/index.css'), import('vant/es/image/index.css'),
    ])) ?? []
    const focusedBefore = document.activeElement
    // On a slow network people tap again while this loads. Only the last call opens the preview.
    if (vant && previewNumber === previews) await new Promise<void>(resolve => {
      const view = vant.showImagePreview({
        images: addresses,
        startPosition: start,
        closeable: true,
        closeIcon: closeIconUrl,
        closeOnPopstate: false,
        ...focusable,
        onClose: () => {
          uncover()
          if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true })
          resolve()
        },
      })
      const uncover = interceptBack(() => view?.close(), 'question', undefined, () => document.querySelector<HTMLElement>('.van-image-preview'))
    })
  },

  async save(path, name) {
    if (info.isInsideApp) {
      showOverlay(SavePictureView, { path }, () => {})
      return undefined
    }
    const picture = await pictures.read(path)
    if (!picture) return false
    const link = document.createElement('a')
    link.href = URL.createObjectURL(picture)
    link.download = name
    link.click()
    setTimeout(URL.revokeObjectURL, 60_000, link.href)
    return true
  },
}
