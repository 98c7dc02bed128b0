import { computed, ref } from 'vue'
import { typingPause } from '#src/utils/inputs.ts'
import { until } from '#src/utils/until.ts'

/**
 * True while the user types the letters of a Chinese word into a search field. In other languages, all letters can be
 * searched for immediately.
 */
export const isComposing = ref(false)

/** Resolves when the Chinese word in the search field is complete, after the usual pause before a search. */
export const waitUntilComposed = async () => {
  if (!isComposing.value) return
  await until(() => !isComposing.value)
  await new Promise(done => setTimeout(done, typingPause))
}

/**
 * The rows that a search finds on the phone. The first letters of a Chinese word may find nothing: until the word is
 * complete, the rows from before stay.
 */
export const useSearchResults = <Row>(find: () => readonly Row[]) => computed<readonly Row[]>(rowsWhileComposing => {
  const found = find()
  return found.length || !isComposing.value ? found : rowsWhileComposing ?? found
})
