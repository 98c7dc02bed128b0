import { tryLoadChunk } from '#src/runtime/loadChunk.ts'

export interface NearbyDevice {
  deviceId: string
  name: string
}

export interface Characteristic {
  service: string
  uuid: string
  notify: boolean
  write: boolean
  /** Whether the device confirms what is written. */
  confirms: boolean
}

interface Service {
  uuid: string
  characteristics: Characteristic[]
}

export interface Bluetooth {
  /**
   * `refused`: the user doesn't let the app use Bluetooth. `undefined`: the network failed while the code for Bluetooth
   * was loaded, and the user has been told.
   */
  state(): Promise<'on' | 'off' | 'refused' | 'unsupported' | undefined>
  /**
   * Reports nearby devices until `stopSearch`, and resolves to true. Most browsers can't do that: there the user chooses
   * one device, among those called `name`, and the promise then resolves to false.
   */
  search(name: string, found: (device: NearbyDevice) => void): Promise<boolean>
  stopSearch(): Promise<void>
  connect(deviceId: string): Promise<boolean>
  isConnected(deviceId: string): boolean
  /** First the two services that every device has, then those for printing, then all others. So the third is a printer's own. */
  services(deviceId: string): Promise<Service[] | undefined>
  notify(deviceId: string, characteristic: Characteristic): Promise<boolean>
  /** Resolves to whether all bytes were sent. Calls are carried out one after another. */
  write(deviceId: string, characteristic: Characteristic, bytes: ArrayBuffer): Promise<boolean>
  disconnect(deviceId: string): Promise<void>
}

const fullUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`

const commonServices = [fullUuid('1800'), fullUuid('1801')]

/** Services through which receipt printers print. A browser only gives access to services that were requested by such a list. */
const printServices = [
  fullUuid('18f0'),
  'e7810a71-73ae-499d-8c15-faa9aef0c3f2',
  '49535343-fe7d-4ae5-8fa9-9fafd205e455',
  fullUuid('ff00'), fullUuid('fff0'), fullUuid('ffe0'), fullUuid('ae30'), fullUuid('fee7'),
]

/** In bytes. Every Bluetooth device accepts packets of this size. */
const packetSize = 20
const maxWait = 10_000

const loadBluetooth = async () => {
  const { BleClient } = await import('@capacitor-community/bluetooth-le')
  // In the library's queue, one call that a jammed printer never answers would block all later calls.
  BleClient.disableQueue()
  return BleClient
}

/** Opens the app's page in the phone's settings. Resolves when the user comes back. */
export const openPhoneSettings = async () => {
  const back = new Promise<void>(done => {
    const checkIfBack = () => {
      if (document.hidden) return
      document.removeEventListener('visibilitychange', checkIfBack)
      done()
    }
    document.addEventListener('visibilitychange', checkIfBack)
  })
  await (await loadBluetooth()).openAppSettings()
  await back
}

/** Resolves to `undefined` if the work fails or takes too long. */
const tryWithTimeout = <T>(work: Promise<T>) => new Promise<T | undefined>(resolve => {
  const late = setTimeout(resolve, maxWait, undefined)
  void work.catch(() => undefined).then(result => { clearTimeout(late); resolve(result) })
})

const succeedsInTime = async (work: Promise<unknown>) => await tryWithTimeout(work.then(() => true)) ?? false

const servicePriority = ({ uuid }: Service) => printServices.includes(uuid) ? printServices.indexOf(uuid) : printServices.length

const connected = new Set<string>()
let lastWrite = Promise.resolve(true)

export const bluetooth: Bluetooth = {
  async state() {
    const fetched = await tryLoadChunk(() => Promise.all([import('@capacitor/core'), loadBluetooth()]))
    if (!fetched) return undefined
    const [{ Capacitor }, ble] = fetched
    if (!Capacitor.isNativePlatform() && !('bluetooth' in navigator)) return 'unsupported'
    try {
      await ble.initialize({ androidNeverForLocation: true })
      return await ble.isEnabled() ? 'on' : 'off'
    } catch (error) {
      return String(error).includes('denied') ? 'refused' : 'off'
    }
  },

  async search(name, found) {
    const ble = await loadBluetooth()
    try {
      await ble.requestLEScan({}, ({ device, localName }) => {
        found({ deviceId: device.deviceId, name: device.name ?? localName ?? '' })
      })
      return true
    } catch {
      const chosen = await ble.requestDevice({ name, optionalServices: printServices }).catch(() => undefined)
      if (chosen) found({ deviceId: chosen.deviceId, name: chosen.name ?? '' })
      return false
    }
  },

  async stopSearch() {
    await succeedsInTime(loadBluetooth().then(ble => ble.stopLEScan()))
  },

  async connect(deviceId) {
    const ble = await loadBluetooth()
    // A device that was found on an earlier day can only be connected after this call.
    await succeedsInTime(ble.getDevices([deviceId]))
    const success = await succeedsInTime(ble.connect(deviceId, () => connected.delete(deviceId)))
    if (success) connected.add(deviceId)
    return success
  },

  isConnected: deviceId => connected.has(deviceId),

  async services(deviceId) {
    const listed = await tryWithTimeout((await loadBluetooth()).getServices(deviceId))
    if (!listed) return undefined
    const own = listed.filter(({ uuid }) => !commonServices.includes(uuid)).map(({ uuid: service, characteristics }) => ({
      uuid: service,
      characteristics: characteristics.map(({ uuid, properties }) => ({
        service,
        uuid,
        notify: properties.notify,
        write: properties.write || properties.writeWithoutResponse,
        confirms: properties.write,
      })),
    }))
    return [...commonServices.map(uuid => ({ uuid, characteristics: [] })), ...own.sort((a, b) => servicePriority(a) - servicePriority(b))]
  },

  async notify(deviceId, { service, uuid }) {
    const ble = await loadBluetooth()
    return succeedsInTime(ble.startNotifications(deviceId, service, uuid, () => {}))
  },

  write(deviceId, { service, uuid, confirms }, bytes) {
    lastWrite = lastWrite.then(async () => {
      const ble = await loadBluetooth()
      for (let at = 0; at < bytes.byteLength; at += packetSize) {
        const packet = new DataView(bytes.slice(at, at + packetSize))
        const sent = confirms ? ble.write(deviceId, service, uuid, packet) : ble.writeWithoutResponse(deviceId, service, uuid, packet)
        if (await succeedsInTime(sent)) continue
        // Disconnect, so that the next try begins with a new connection.
        await bluetooth.disconnect(deviceId)
        return false
      }
      return true
    })
    return lastWrite
  },

  async disconnect(deviceId) {
    await succeedsInTime((await loadBluetooth()).disconnect(deviceId))
    connected.delete(deviceId)
  },
}
