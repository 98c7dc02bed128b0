import { computed, ref } from 'vue'
import { typingPause } from '#src/utils/inputs.ts'
import { until } from '#src/utils/until.ts'

/**
 * Whether a keyboard is still putting together what is looked for: the letters of a Chinese word.
 * Those of other languages are words themselves.
 */
export const isComposing = ref(false)

/** Resolves once that is whole, and had its time to be looked for. */
export const waitUntilComposed = async () => {
  if (!isComposing.value) return
  await until(() => !isComposing.value)
  await new Promise(done => setTimeout(done, typingPause))
}

/** What a search finds among rows that are here. Letters that find nothing yet leave what was found before them. */
export const useSearchResults = <Row>(find: () => readonly Row[]) => computed<readonly Row[]>(before => {
  const found = find()
  return found.length || !isComposing.value ? found : before ?? found
})
