import type { Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { showView } from '#src/app/phonePermissions.ts'
import { uploadFile, type UploadPurpose } from '#src/datas/http.ts'
import { device } from '#src/device/device.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { txt } from '#src/utils/txt.ts'

/** The most bytes of a picture, and what is said of a larger one. */
export interface PictureLimit {
  bytes: number
  refusal: string
}

const usualLimit: PictureLimit = { bytes: 1_048_576, refusal: txt('上传的附件不能超过1M') }

/**
 * Lets the person choose up to `count` pictures, once the phone allows it, and answers their paths. The phone makes pictures smaller, which
 * takes a moment: nothing is saved without them meanwhile. A first one that stays too large is refused with all others.
 */
export const choosePictures = async (count = 1, { bytes, refusal } = usualLimit) => {
  const files = await showView('CAMERA_STORAGE', () => device.pictures.choose(count)) ?? []
  if (!files.length) return []
  const prepared = await whileLoading(translateTxt('加载中'), () => Promise.all(files.map(file => device.pictures.prepare(file))))
  const chosen = prepared.filter(picture => picture !== undefined)
  const isTooLarge = chosen[0] !== undefined && chosen[0].size > bytes
  if (isTooLarge) showToast(translateTxt(refusal), { mask: true })
  else if (chosen.length < files.length) showToast(translateTxt('请选择图片文件'), { mask: true })
  return isTooLarge ? [] : chosen.map(({ path }) => path)
}

const isUploaded = (path: string) => path.includes('uploadfile')

const upload = async (path: string, purpose: UploadPurpose): Promise<Reply<string>> => {
  if (isUploaded(path)) return { ret: 200, Data: path }
  const file = await device.pictures.read(path)
  return file ? uploadFile(purpose, file) : { ret: 0 }
}

/**
 * Stores the pictures that are only on the phone, side by side. What was stored is not sent again when
 * the form needs a second try. Answers the reply that stands against one; nothing when all are stored.
 */
export const uploadPictures = async (form: { imgArr: string[] }, purpose: UploadPurpose): Promise<Reply | undefined> => {
  const replies = await Promise.all(form.imgArr.map(path => upload(path, purpose)))
  form.imgArr = form.imgArr.map((path, index) => replies[index]?.Data ?? path)
  return replies.find(({ Data }) => !Data)
}
