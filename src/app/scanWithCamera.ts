import { translateTxt } from '#src/app/language.ts'
import { showView } from '#src/app/phonePermissions.ts'
import { noReplyText } from '#src/datas/http.ts'
import { unusedCodesText, sendScannedCodeToPage } from '#src/device/scannedCodes.ts'
import { device } from '#src/device/device.ts'

/** Scans a bar code with the camera; undefined if none was read. */
export const scanWithCamera = async () => {
  const code = await showView('CAMERA_STORAGE', () => device.scanner.scan())
  return code?.scanType ? code.result : undefined
}

/** Scans a bar code with the camera, and passes it to the page as a handheld scanner would. */
export const sendCameraScanToPage = async () => {
  const code = await scanWithCamera()
  if (code) await sendScannedCodeToPage(code)
}

/** The notice if the server doesn't reply when a scanned code is looked up. Names the code, so that the user knows what is missing. */
export const lookupFailedText = (code: string) => `${translateTxt(noReplyText)}\n${unusedCodesText(code)}`
