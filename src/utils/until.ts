import { watch } from 'vue'

/** Resolves when a condition becomes true. Vue must be able to watch what it depends on. */
export const until = (isTrue: () => boolean) => new Promise<void>(done => {
  if (isTrue()) return done()
  const stop = watch(isTrue, () => {
    stop()
    done()
  })
})
