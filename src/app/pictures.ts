import { translateTxt } from '#src/app/language.ts'
import { showView } from '#src/app/permissions.ts'
import { uploadFile, type UploadPurpose } from '#src/datas/http.ts'
import { device } from '#src/device/device.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { txt } from '#src/utils/written.ts'

/** The most bytes of a picture, and what is said of a larger one. */
export interface PictureLimit {
  bytes: number
  refusal: string
}

const usualLimit: PictureLimit = { bytes: 1_048_576, refusal: txt('上传的附件不能超过1M') }

/**
 * Lets the person choose up to `count` pictures, once the phone allows it, and answers their paths. The phone makes
 * pictures smaller; a first one that stays too large is refused with all others.
 */
export const choosePictures = async (count = 1, { bytes, refusal } = usualLimit) => {
  const chosen = await showView('CAMERA_STORAGE', () => device.pictures.choose(count)) ?? []
  if (!chosen[0] || chosen[0].size <= bytes) return chosen.map(({ path }) => path)
  showToast(translateTxt(refusal), { mask: true })
  return []
}

const isStored = (path: string) => path.includes('uploadfile')

const upload = async (path: string, purpose: UploadPurpose) => {
  const file = await device.pictures.read(path)
  const { ret, Data } = file ? await uploadFile(purpose, file) : {}
  return (ret === 200 || ret === 201) && Data ? Data : path
}

/**
 * Stores the pictures that are only on the phone, side by side. What was stored is not sent again when
 * the form needs a second try. Answers whether all are stored.
 */
export const storePictures = async (form: { imgArr: string[] }, purpose: UploadPurpose) => {
  form.imgArr = await Promise.all(form.imgArr.map(path => isStored(path) ? path : upload(path, purpose)))
  return form.imgArr.every(isStored)
}
