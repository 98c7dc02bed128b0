import type { BusinessMode, Industry } from '#model/store.ts'
import { txt } from '#src/utils/txt.ts'

interface NamedMode {
  name: string
  id: BusinessMode
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Results of the pages on which the store's industry and business mode are selected. */
    industry: Industry
    business: NamedMode
  }
}

/** Stores that never chose a mode count as retail. */
export const businessModes: NamedMode[] = txt([{ name: '零售', id: 1 }, { name: '批发', id: 2 }, { name: '批零兼营', id: 3 }])
