export interface Secrets {
  /** False over plain http, where browsers can't encrypt. */
  canKeep: boolean
  read(name: string): Promise<string | undefined>
  keep(name: string, secret: string): Promise<void>
  forget(name: string): Promise<void>
}

interface Sealed {
  /** The browser uses this key, but shows it to nobody. */
  key: CryptoKey
  iv: Uint8Array<ArrayBuffer>
  data: ArrayBuffer
}

const waitForResult = <T>(request: IDBRequest<T>) => new Promise<T>((resolve, reject) => {
  request.onsuccess = () => resolve(request.result)
  request.onerror = () => reject(request.error)
})

const openSecretStore = async (mode: IDBTransactionMode) => {
  const opening = indexedDB.open('vantrel.secrets')
  opening.onupgradeneeded = () => opening.result.createObjectStore('sealed')
  return (await waitForResult(opening)).transaction('sealed', mode).objectStore('sealed')
}

/**
 * Passwords and other secrets, encrypted. If the browser can't store them, as over plain http or in a private window,
 * nothing is remembered.
 */
export const secrets: Secrets = {
  canKeep: 'subtle' in crypto,
  async read(name) {
    try {
      const sealed: Sealed | undefined = await waitForResult((await openSecretStore('readonly')).get(name))
      if (!sealed) return undefined
      const { key, iv, data } = sealed
      return new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, data))
    } catch {
      return undefined
    }
  },
  async keep(name, secret) {
    try {
      const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
      const iv = crypto.getRandomValues(new Uint8Array(12))
      const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(secret))
      await waitForResult((await openSecretStore('readwrite')).put({ key, iv, data } satisfies Sealed, name))
    } catch {
      await secrets.forget(name)
    }
  },
  async forget(name) {
    try {
      await waitForResult((await openSecretStore('readwrite')).delete(name))
    } catch {
      // Nothing was stored.
    }
  },
}
