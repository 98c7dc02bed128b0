import { translateTxt } from '#src/app/language.ts'
import { showView } from '#src/app/phonePermissions.ts'
import { noAnswer } from '#src/datas/http.ts'
import { unusedCodesText, sendCodeToPage } from '#src/device/scannedCodes.ts'
import { device } from '#src/device/device.ts'

/** The code that the person shows to the camera. */
export const readCode = async () => {
  const code = await showView('CAMERA_STORAGE', () => device.scanner.scan())
  return code?.scanType ? code.result : undefined
}

/** Reads a code for the page, as a scanner in the hand does. */
export const scanForPage = async () => {
  const code = await readCode()
  if (code) await sendCodeToPage(code)
}

/** A code got no answer: what it stands for is named, as far as that is known. */
export const lookupFailedText = (read: string) => `${translateTxt(noAnswer)}\n${unusedCodesText(read)}`
