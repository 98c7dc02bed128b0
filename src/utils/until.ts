import { watch } from 'vue'

/** Resolves when a condition becomes true. Vue must be able to watch what it depends on. */
export const until = (reactiveCondition: () => boolean) => new Promise<void>(done => {
  if (reactiveCondition()) return done()
  const stop = watch(reactiveCondition, () => {
    stop()
    done()
  })
})
