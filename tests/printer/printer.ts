/**
 * A receipt printer for browsers without one: it stands in for the browser's own Bluetooth, so that the app's whole
 * way to a printer is walked, and it records every write with its time.
 */
export interface PrinterOptions {
  /** Whether the app may look around by itself, as in a phone's shell; else the browser asks the person to choose. */
  lookAround?: boolean
  /** Names of everything nearby; the printer answers to the first "BlueTooth Printer". */
  nearby?: string[]
}

/** "off": no Bluetooth; "refusing": no connection; "jammed": connected, but no write is ever answered. */
export type Mood = 'ready' | 'off' | 'refusing' | 'jammed'

export interface Write {
  /** Milliseconds since the page started. */
  at: number
  bytes: number[]
}

export interface Printer {
  mood: Mood
  writes: Write[]
  /** Pulls the plug: the connection is lost. */
  unplug(): void
}

declare global {
  var printer: Printer | undefined
}

const printerName = 'BlueTooth Printer'
const serviceID = '000018f0-0000-1000-8000-00805f9b34fb'

const characteristic = (id: string, properties: object, write: (bytes: DataView) => Promise<void>) => Object.assign(new EventTarget(), {
  uuid: `0000${id}-0000-1000-8000-00805f9b34fb`,
  properties: { notify: false, read: false, write: false, writeWithoutResponse: false, ...properties },
  getDescriptors: async () => [],
  startNotifications: async () => {},
  writeValueWithResponse: write,
  writeValueWithoutResponse: write,
})

export const plugInPrinter = ({ lookAround = false, nearby = [printerName] }: PrinterOptions = {}) => {
  let connected = false
  const never = new Promise<never>(() => {})

  const write = async ({ buffer, byteOffset, byteLength }: DataView) => {
    if (printer.mood === 'jammed') return never
    if (!connected) throw new DOMException('GATT Server is disconnected.', 'NetworkError')
    if (byteLength > 20) throw new DOMException('Value is too long.', 'InvalidModificationError')
    printer.writes.push({ at: performance.now(), bytes: [...new Uint8Array(buffer, byteOffset, byteLength)] })
  }

  const characteristics = [characteristic('2af0', { notify: true }, write), characteristic('2af1', { write: true, writeWithoutResponse: true }, write)]
  const service = {
    uuid: serviceID,
    getCharacteristics: async () => characteristics,
    getCharacteristic: async (uuid: string) => characteristics.find(one => one.uuid === uuid),
  }
  const gatt = {
    get connected() { return connected },
    connect: async () => {
      if (printer.mood === 'off' || printer.mood === 'refusing') throw new DOMException('Connection failed.', 'NetworkError')
      connected = true
    },
    disconnect: () => printer.unplug(),
    getPrimaryServices: async () => [service],
    getPrimaryService: async () => service,
  }
  const devices = nearby.map((name, index) => Object.assign(new EventTarget(), { id: `${name} ${index}`, name, gatt }))
  const device = devices.find(({ name }) => name === printerName)

  const printer: Printer = {
    mood: 'ready',
    writes: [],
    unplug() {
      if (!connected) return
      connected = false
      device?.dispatchEvent(new Event('gattserverdisconnected'))
    },
  }

  const bluetooth = Object.assign(new EventTarget(), {
    getAvailability: async () => printer.mood !== 'off',
    getDevices: async () => devices,
    requestDevice: async ({ filters: [filter] }: { filters: { name: string }[] }) => {
      const chosen = devices.find(({ name }) => name === filter?.name)
      if (!chosen) throw new DOMException('User cancelled the requestDevice() chooser.', 'NotFoundError')
      return chosen
    },
    ...lookAround && {
      requestLEScan: async () => {
        for (const found of devices) {
          setTimeout(() => bluetooth.dispatchEvent(Object.assign(new Event('advertisementreceived'), { device: found })))
        }
        return { active: true, stop: () => {} }
      },
    },
  })
  Object.defineProperty(navigator, 'bluetooth', { value: bluetooth })
  globalThis.printer = printer
  return printer
}
