import { uploadFile } from '#src/datas/http.ts'
import { device } from '#src/device/device.ts'

const isStored = (path: string) => path.includes('uploadfile')

const upload = async (path: string) => {
  const file = await device.pictures.read(path)
  const { ret, Data } = file ? await uploadFile('document', file) : {}
  return (ret === 200 || ret === 201) && Data ? Data : path
}

/**
 * Stores the pictures that are only on the phone, side by side. What was stored is not sent again when
 * the document needs a second try. Answers whether all are stored.
 */
export const storePictures = async (form: { imgArr: string[] }) => {
  form.imgArr = await Promise.all(form.imgArr.map(path => isStored(path) ? path : upload(path)))
  return form.imgArr.every(isStored)
}
