import { watch } from 'vue'

/** Resolves once something holds that Vue can watch. */
export const until = (holds: () => boolean) => new Promise<void>(done => {
  if (holds()) return done()
  const stop = watch(holds, () => {
    stop()
    done()
  })
})
