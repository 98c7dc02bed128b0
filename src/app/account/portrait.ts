import type { User } from '#model/user.ts'
import { patchLoginInfo } from '#src/app/account/loginInfo.ts'
import { translateTxt } from '#src/app/language.ts'
import { choosePictures, uploadPictures, type PictureLimit } from '#src/app/pictures.ts'
import { errorText } from '#src/datas/http.ts'
import { httpUser } from '#src/datas/user.ts'
import { showToast, whileSaving } from '#src/runtime/dialogs.ts'
import { settings } from '#src/runtime/settings.ts'
import { txt } from '#src/utils/txt.ts'

/**
 * Lets the user choose a portrait, and uploads it. Returns its path on the server. Returns undefined if none was chosen,
 * or if the upload failed, which a notice says.
 */
export const chooseAndUploadPortrait = async (limit?: PictureLimit) => {
  const form = { imgArr: await choosePictures(1, limit) }
  if (!form.imgArr[0]) return undefined
  const unstored = await whileSaving(() => uploadPictures(form, 'avatar'))
  if (!unstored) return form.imgArr[0]
  showToast(translateTxt(errorText(unstored)))
  return undefined
}

/** Changes the portrait of the signed-in user, and returns their updated record; undefined if nothing was changed. */
export const changePortrait = async (limit?: PictureLimit): Promise<User | undefined> => {
  const path = await chooseAndUploadPortrait(limit)
  if (!path) return undefined
  const reply = await whileSaving(() => httpUser.putHeadpic(path))
  if (reply.ret !== 204) {
    showToast(translateTxt(errorText(reply, txt('保存失败'))))
    return undefined
  }
  showToast(translateTxt('设置头像成功'))
  return patchLoginInfo({ UserPic: settings.API_URL + path })
}
