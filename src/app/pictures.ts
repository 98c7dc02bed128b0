import type { Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { showView } from '#src/app/phonePermissions.ts'
import { uploadFile, type UploadPurpose } from '#src/datas/http.ts'
import { device } from '#src/device/device.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { txt } from '#src/utils/txt.ts'

/** The size up to which a picture is accepted, and the notice for larger ones. */
export interface PictureLimit {
  bytes: number
  refusal: string
}

const usualLimit: PictureLimit = { bytes: 1_048_576, refusal: txt('上传的附件不能超过1M') }

/**
 * Lets the user choose up to `count` pictures, and returns their paths on the phone. The pictures are made smaller, which
 * takes a moment; the loading notice prevents the form from being saved without them. If the first picture is still too
 * large, none is accepted.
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
 * Uploads the pictures that are only on the phone, all at the same time. Their new paths are put into the form, so that a
 * second attempt doesn't upload them again. Returns the reply to an upload that failed, or undefined if all are stored.
 */
export const uploadPictures = async (form: { imgArr: string[] }, purpose: UploadPurpose): Promise<Reply | undefined> => {
  const replies = await Promise.all(form.imgArr.map(path => upload(path, purpose)))
  form.imgArr = form.imgArr.map((path, index) => replies[index]?.Data ?? path)
  return replies.find(({ Data }) => !Data)
}
