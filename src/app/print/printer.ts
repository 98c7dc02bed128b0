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

/** All printers that the app prints on go by this name. */
export const printerName = 'BlueTooth Printer'

/** Phones of Apple take a printout in one piece; on others the printer needs time between the pieces. */
export const printsInPieces = device.info.platform !== 'ios'

/** Milliseconds between two pieces, and between two copies. */
const piecePause = 100
const copyPause = 300

/** What went wrong, in the words for the person. */
export const connectFailedText = txt('siml_Prt连接失败重新选择')
const interruptedText = txt('打印中断，请检查打印机后重试')

export const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))

/** Some browsers can't print, those inside chats among them; on plain http none can. */
const whyUnsupported = () =>
  isSecureContext ? txt('当前浏览器不支持蓝牙，请使用 Chrome 浏览器') : txt('浏览器只允许 https 网址使用蓝牙，请用 Chrome 浏览器打开 https 网址')

/** Tells the person what keeps the phone from using Bluetooth; `off` is said when it is switched off. */
export const isBluetoothReady = async (off: string) => {
  const state = await whileLoading(translateTxt('检查蓝牙状态中'), device.bluetooth.state)
  if (state === 'off') showToast(translateTxt(off))
  if (state === 'unsupported') void showModal({ content: translateTxt(whyUnsupported()), cancel: false })
  if (state === 'refused' && await showModal({ content: translateTxt('请在手机设置中允许使用蓝牙'), confirmText: translateTxt('去设置') })) {
    await device.permissions.openSettings()
  }
  return state === 'on'
}

/** Where the connected printer takes its bytes, or why it can't print. */
const openPrinter = async (deviceId: string): Promise<Characteristic | string> => {
  const services = await device.bluetooth.services(deviceId)
  if (!services) return interruptedText
  // The first two services are those that every device has.
  const characteristics = services[2]?.characteristics ?? []
  const writing = characteristics.findLast(({ write }) => write)
  if (!writing) return txt('当前手机不支持蓝牙打印')
  const notifying = characteristics.findLast(({ notify }) => notify)
  return notifying && await device.bluetooth.notify(deviceId, notifying) ? writing : txt('打印出错。请联系客服')
}

let writeQueue = Promise.resolve(true)

/** Writes a printout after the one that an earlier page may have left to be written: their pieces must not mix. */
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

/** A printout in the printer's bytes: whole, or one element for each write. */
export type Printout = Reply<string | readonly string[]>

/** Has the server turn a text into the printer's bytes. */
export const textPrintout = (text: string): Promise<Printout> =>
  printsInPieces ? httpPrint.StringToNnicodeList(text) : httpPrint.StringToUnicode(text)

interface PrintResult {
  /** Printouts that came out whole. */
  printed: number
  /** What kept back the others. */
  trouble?: string
}

/** Gives the next printout once so many have been printed, until there is none. */
type NextPrintout = (printed: number) => Promise<Printout> | undefined

/** How many print at the moment, or wait for their turn. Phones of Apple let go of the printer after the last one. */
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
  const target = await openPrinter(deviceId)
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

const receiptPrintout = async (text: string): Promise<Printout> => {
  const reply = await textPrintout(text)
  return reply.Data ? { ...reply, Data: [receiptStart, ...[reply.Data].flat()] } : reply
}

export const printCopies = (deviceId: string, text: string, copies: number) => printEach(deviceId, printed => {
  if (printed === copies) return undefined
  return pause(printed && copyPause).then(() => receiptPrintout(text))
})
