import { httpStore } from '#src/datas/store.ts'
import { txt } from '#src/utils/txt.ts'

/** An owner can delete the whole store, or only its data. Each has its own warnings. */
export const deletionKinds = {
  store: { send: httpStore.delStore, warnings: txt(['siml_del门店警告1', 'siml_del门店警告2']), consequence: txt('siml_del门店警告3') },
  data: { send: httpStore.clearStore, warnings: txt(['siml_del数据警告1']), consequence: txt('siml_del数据警告2') },
}

export type DeletionKind = keyof typeof deletionKinds
