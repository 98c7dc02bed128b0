import { watch } from 'vue'

/** Resolves when a condition becomes true. Vue must be able to watch what it depends on. */
export const until = (holds: () => boolean) => new Promise<void>(done => {
  if (holds()) return done()
  const stop = watch(holds, () => {
    stop()
    done()
  })
})
