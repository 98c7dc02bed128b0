import { httpStore } from '#src/datas/store.ts'
import { txt } from '#src/utils/txt.ts'

/** What an owner can take from a store for good, and what he is told before. */
export const deletionKinds = {
  store: { send: httpStore.delStore, warnings: txt(['siml_del门店警告1', 'siml_del门店警告2']), consequence: txt('siml_del门店警告3') },
  data: { send: httpStore.clearStore, warnings: txt(['siml_del数据警告1']), consequence: txt('siml_del数据警告2') },
}

export type DeletionKind = keyof typeof deletionKinds
