export interface PrinterOptions {
  /** Whether the app can search for printers itself, as in the native app. Otherwise the browser asks the user to choose one. */
  canSearch?: boolean
  /** Names of all devices nearby. The first "BlueTooth Printer" is the simulated one. */
  deviceNames?: string[]
}

/**
 * `off`: the phone's Bluetooth is off. `away`: the printer is out of reach. `jammed`: it is connected, but confirms nothing
 * that it is sent.
 */
export type PrinterState = 'ready' | 'off' | 'away' | 'jammed'

interface Write {
  /** Milliseconds since the page started. */
  at: number
  bytes: number[]
}

interface Printer {
  writes: Write[]
  /** `off` and `away` also end the connection. */
  setState(state: PrinterState): void
}

declare global {
  var printer: Printer | undefined
}

const printerName = 'BlueTooth Printer'
const serviceID = '000018f0-0000-1000-8000-00805f9b34fb'

const createBluetoothCharacteristic = (id: string, properties: object, write: (bytes: DataView) => Promise<void>) =>
  Object.assign(new EventTarget(), {
    uuid: `0000${id}-0000-1000-8000-00805f9b34fb`,
    properties: { notify: false, read: false, write: false, writeWithoutResponse: false, ...properties },
    getDescriptors: async () => [],
    startNotifications: async () => {},
    writeValueWithResponse: write,
    writeValueWithoutResponse: write,
  })

/**
 * Simulates a receipt printer in a browser. It replaces the browser's Bluetooth, so that the app's own code for printers runs, and
 * records every write with its time.
 */
export const simulatePrinter = ({ canSearch = false, deviceNames = [printerName] }: PrinterOptions = {}) => {
  const writes: Write[] = []
  let state: PrinterState = 'ready'
  let connected = false

  const write = async ({ buffer, byteOffset, byteLength }: DataView) => {
    if (state === 'jammed') return new Promise<never>(() => {})
    if (!connected) throw new DOMException('GATT Server is disconnected.', 'NetworkError')
    if (byteLength > 20) throw new DOMException('Value is too long.', 'InvalidModificationError')
    writes.push({ at: performance.now(), bytes: [...new Uint8Array(buffer, byteOffset, byteLength)] })
  }

  const characteristics = [
    createBluetoothCharacteristic('2af0', { notify: true }, write),
    createBluetoothCharacteristic('2af1', { write: true, writeWithoutResponse: true }, write),
  ]
  const service = {
    uuid: serviceID,
    getCharacteristics: async () => characteristics,
    getCharacteristic: async (uuid: string) => characteristics.find(one => one.uuid === uuid),
  }
  const gatt = {
    get connected() { return connected },
    connect: async () => {
      if (state === 'off' || state === 'away') throw new DOMException('Connection failed.', 'NetworkError')
      connected = true
    },
    disconnect: () => loseConnection(),
    getPrimaryServices: async () => [service],
    getPrimaryService: async () => service,
  }
  const devices = deviceNames.map((name, index) => Object.assign(new EventTarget(), { id: `${name} ${index}`, name, gatt }))
  const device = devices.find(({ name }) => name === printerName)

  const loseConnection = () => {
    if (!connected) return
    connected = false
    device?.dispatchEvent(new Event('gattserverdisconnected'))
  }

  const bluetooth = Object.assign(new EventTarget(), {
    getAvailability: async () => state !== 'off',
    getDevices: async () => devices,
    requestDevice: async ({ filters: [filter] }: { filters: { name: string }[] }) => {
      const chosen = devices.find(({ name }) => name === filter?.name)
      if (!chosen) throw new DOMException('User cancelled the requestDevice() chooser.', 'NotFoundError')
      return chosen
    },
    ...canSearch && {
      requestLEScan: async () => {
        for (const found of devices) {
          setTimeout(() => bluetooth.dispatchEvent(Object.assign(new Event('advertisementreceived'), { device: found })))
        }
        return { active: true, stop: () => {} }
      },
    },
  })
  Object.defineProperty(navigator, 'bluetooth', { value: bluetooth })
  return globalThis.printer = {
    writes,
    setState(next: PrinterState) {
      state = next
      if (state === 'off' || state === 'away') loseConnection()
    },
  }
}
