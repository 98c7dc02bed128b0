import type { Reply } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { receiptStart } from '#src/app/print/commands.ts'
import { errorText } from '#src/datas/http.ts'
import { httpPrint } from '#src/datas/print.ts'
import type { Characteristic } from '#src/device/bluetooth.ts'
import { device } from '#src/device/device.ts'
import { hideLoading, showLoading, showModal, showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { ToArrayBuffer } from '#src/utils/bytes.ts'
import { txt } from '#src/utils/txt.ts'

/** All printers that the app supports have this Bluetooth name. */
export const printerName = 'BlueTooth Printer'

/** iPhones send a printout as a whole. Only with other phones does the printer need pauses, so they send it in pieces. */
export const printsInPieces = device.info.platform !== 'ios'

/** Milliseconds between two pieces of a printout. */
const piecePause = 100
/** Milliseconds between two copies. */
const copyPause = 300

export const connectFailedText = txt('siml_Prt连接失败重新选择')
const interruptedText = txt('打印中断，请检查打印机后重试')

export const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))

/** Some browsers don't support Bluetooth, such as those inside chat apps. Without https none does. */
const noBluetoothText = () =>
  isSecureContext ? txt('当前浏览器不支持蓝牙，请使用 Chrome 浏览器') : txt('浏览器只允许 https 网址使用蓝牙，请用 Chrome 浏览器打开 https 网址')

/** Whether the phone can use Bluetooth. If not, says why; `switchedOffText` is the notice if Bluetooth is off. */
export const isBluetoothReady = async (switchedOffText: string) => {
  const state = await whileLoading(translateTxt('检查蓝牙状态中'), device.bluetooth.state)
  if (state === 'off') showToast(translateTxt(switchedOffText))
  if (state === 'unsupported') void showModal({ content: translateTxt(noBluetoothText()), cancel: false })
  if (state === 'refused' && await showModal({ content: translateTxt('请在手机设置中允许使用蓝牙'), confirmText: translateTxt('去设置') })) {
    await device.permissions.openSettings()
  }
  return state === 'on'
}

/** Returns the Bluetooth characteristic to which printouts are written, or the reason why the printer can't print. */
const findPrinterCharacteristic = async (deviceId: string): Promise<Characteristic | string> => {
  const services = await device.bluetooth.services(deviceId)
  if (!services) return interruptedText
  // Every Bluetooth device has the first two services. The third is the printer's own.
  const characteristics = services[2]?.characteristics ?? []
  const writing = characteristics.findLast(({ write }) => write)
  if (!writing) return txt('当前手机不支持蓝牙打印')
  const notifying = characteristics.findLast(({ notify }) => notify)
  return notifying && await device.bluetooth.notify(deviceId, notifying) ? writing : txt('打印出错。请联系客服')
}

let writeQueue = Promise.resolve(true)

/** Waits until earlier printouts are written, even if their page was left: their pieces must not mix. */
const writePieces = (deviceId: string, target: Characteristic, pieces: string[]) => {
  writeQueue = writeQueue.then(async () => {
    for (const [index, piece] of pieces.entries()) {
      if (index) await pause(piecePause)
      if (!await device.bluetooth.write(deviceId, target, ToArrayBuffer(piece))) return false
    }
    return true
  })
  return writeQueue
}

/** The bytes for the printer, as Base64: in one text, or in one for each write. */
export type Printout = Reply<string | readonly string[]>

/** Lets the server convert a text into bytes for the printer. */
export const fetchTextPrintout = (text: string): Promise<Printout> =>
  printsInPieces ? httpPrint.StringToNnicodeList(text) : httpPrint.StringToUnicode(text)

interface PrintResult {
  /** How many printouts were completed. */
  printed: number
  /** Why printing stopped early. */
  trouble?: string
}

/** Returns the next printout, or undefined after the last one. `printed` is how many are done. */
type NextPrintout = (printed: number) => Promise<Printout> | undefined

/** How many print jobs are running or waiting. iPhones disconnect from the printer after the last one. */
let activePrints = 0
let disconnecting = Promise.resolve()

const connectAndPrint = async (deviceId: string, next: NextPrintout): Promise<PrintResult> => {
  const { bluetooth } = device
  await disconnecting
  if (!bluetooth.isConnected(deviceId)) {
    showLoading(translateTxt('连接中'), { mask: false })
    if (!await bluetooth.connect(deviceId)) return { printed: 0, trouble: connectFailedText }
  }
  showLoading(translateTxt('打印中'), { mask: false })
  const target = await findPrinterCharacteristic(deviceId)
  if (typeof target === 'string') return { printed: 0, trouble: target }
  let printed = 0
  for (let printout = next(0); printout; printout = next(printed)) {
    const reply = await printout
    if (reply.ret !== 200 || !reply.Data) return { printed, trouble: errorText(reply, txt('打印出错。请联系客服')) }
    if (!await writePieces(deviceId, target, [reply.Data].flat())) return { printed, trouble: interruptedText }
    printed += 1
  }
  if (!printsInPieces && activePrints === 1) await (disconnecting = bluetooth.disconnect(deviceId))
  return { printed }
}

export const printEach = (deviceId: string, next: NextPrintout) => {
  activePrints += 1
  return connectAndPrint(deviceId, next).finally(() => {
    activePrints -= 1
    hideLoading()
  })
}

const fetchReceiptPrintout = async (text: string): Promise<Printout> => {
  const reply = await fetchTextPrintout(text)
  return reply.Data ? { ...reply, Data: [receiptStart, ...[reply.Data].flat()] } : reply
}

export const printCopies = (deviceId: string, text: string, copies: number) => printEach(deviceId, printed => {
  if (printed === copies) return undefined
  return pause(printed && copyPause).then(() => fetchReceiptPrintout(text))
})
