import { showView } from '#src/app/permissions.ts'
import { device } from '#src/device/device.ts'
import { takeScanned } from '#src/device/handScanner.ts'

/** The code that the person reads: with the scanner in the hand that pressed the button, else with the camera. */
export const readCode = async () => {
  const scanned = takeScanned()
  if (scanned) return scanned
  const code = await showView('CAMERA_STORAGE', () => device.scanner.scan())
  return code?.scanType ? code.result : undefined
}
