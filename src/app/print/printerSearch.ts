import { computed, onUnmounted, ref } from 'vue'
import { translateTxt } from '#src/app/language.ts'
import { printsInPieces, isBluetoothReady, printerName } from '#src/app/print/printer.ts'
import { DataConfig } from '#src/datas/dataConfig.ts'
import type { NearbyDevice } from '#src/device/bluetooth.ts'
import { device } from '#src/device/device.ts'
import { hideLoading, showLoading, showModal, showToast } from '#src/runtime/dialogs.ts'
import { isOnTop, usePage } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** In milliseconds. If no device has replied by then, there is none. */
const maxSearchTime = 15_000

/** Searches for printers nearby, and connects to the chosen one. The search ends when the page closes. */
export const usePrinterSearch = () => {
  const { bluetooth } = device
  const page = usePage()
  const isOpen = () => isOnTop(page)

  DataConfig.ConnectedBlueDeviceID = storage.get('buleToothItem')?.deviceId ?? ''

  const nearby = ref<NearbyDevice[]>([])
  const devices = computed(() => nearby.value.filter(({ name }) => name === printerName).sort((a, b) => a.deviceId < b.deviceId ? -1 : 1))

  let searchTimer: ReturnType<typeof setTimeout> | undefined

  const stopSearch = async () => {
    clearTimeout(searchTimer)
    hideLoading()
    await bluetooth.stopSearch()
  }
  onUnmounted(stopSearch)

  const addDevice = (device: NearbyDevice) => {
    hideLoading()
    clearTimeout(searchTimer)
    if (!nearby.value.some(({ deviceId }) => deviceId === device.deviceId)) nearby.value.push(device)
  }

  const giveUp = () => {
    void stopSearch()
    showToast(translateTxt('没有找到打印机'))
  }

  const search = async () => {
    nearby.value = []
    if (!await isBluetoothReady(txt('请打开蓝牙')) || !isOpen()) return
    showLoading(translateTxt('搜索蓝牙打印机'), { mask: false })
    const isSearching = await bluetooth.search(printerName, addDevice)
    if (nearby.value.length || !isOpen()) return
    if (isSearching) searchTimer = setTimeout(giveUp, maxSearchTime)
    else giveUp()
  }

  /**
   * Searches again. Phones other than iPhones find nothing while their location is switched off, so the user is asked
   * about this first.
   */
  const reloadBuleToothList = async () => {
    if (printsInPieces && !await showModal({ content: translateTxt('是否打开了系统定位服务') })) return
    await stopSearch()
    await search()
  }

  /** Resolves to whether the printer is connected. If it is, the phone remembers it as its printer. */
  const connect = async (printer: NearbyDevice) => {
    clearTimeout(searchTimer)
    showLoading(translateTxt('连接蓝牙中'))
    await bluetooth.stopSearch()
    // A printer accepts only one connection at a time.
    if (bluetooth.isConnected(DataConfig.ConnectedBlueDeviceID)) await bluetooth.disconnect(DataConfig.ConnectedBlueDeviceID)
    const connected = await bluetooth.connect(printer.deviceId)
    hideLoading()
    DataConfig.ConnectedBlueDeviceID = connected ? printer.deviceId : ''
    if (connected) storage.set('buleToothItem', printer)
    return connected
  }

  return { devices, search, reloadBuleToothList, connect }
}
