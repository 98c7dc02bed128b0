import type { BusinessMode, Industry } from '#model/store.ts'
import { txt } from '#src/utils/txt.ts'

interface NamedMode {
  name: string
  id: BusinessMode
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The trade and the way of business that were chosen for a store. */
    industry: Industry
    business: NamedMode
  }
}

/** How a store sells. One that never chose sells to passers-by. */
export const businessModes: NamedMode[] = txt([{ name: '零售', id: 1 }, { name: '批发', id: 2 }, { name: '批零兼营', id: 3 }])
