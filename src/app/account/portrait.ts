import { patchLoginInfo } from '#src/app/account/loginInfo.ts'
import { translateTxt } from '#src/app/language.ts'
import { choosePictures, uploadPictures, type PictureLimit } from '#src/app/pictures.ts'
import { errorText } from '#src/datas/http.ts'
import { httpUser } from '#src/datas/user.ts'
import { showToast, whileSaving } from '#src/runtime/dialogs.ts'
import { settings } from '#src/runtime/settings.ts'
import { txt } from '#src/utils/txt.ts'

/** Lets the person choose a portrait and stores it. Answers its path on the server, or nothing: then the person knows why. */
export const choosePortrait = async (limit?: PictureLimit) => {
  const form = { imgArr: await choosePictures(1, limit) }
  if (!form.imgArr[0]) return undefined
  const unstored = await whileSaving(() => uploadPictures(form, 'avatar'))
  if (!unstored) return form.imgArr[0]
  showToast(translateTxt(errorText(unstored)))
  return undefined
}

/** Gives whoever is signed in another portrait. Answers the person as the phone knows him from now on. */
export const changePortrait = async (limit?: PictureLimit) => {
  const path = await choosePortrait(limit)
  if (!path) return undefined
  const reply = await whileSaving(() => httpUser.putHeadpic(path))
  if (reply.ret !== 204) {
    showToast(translateTxt(errorText(reply, txt('保存失败'))))
    return undefined
  }
  showToast(translateTxt('设置头像成功'))
  return patchLoginInfo({ UserPic: settings.API_URL + path })
}
