/**
 * Functions that iOS 15 and Chrome 100 lack. Each entry file of the app imports this file first. The end-to-end tests remove
 * everything that such phones lack (`tests/olderPhone.ts`), so they fail if something is missing here.
 */
const addMissingMethods = <Owner extends object, Name extends keyof Owner>(owner: Owner, missing: Pick<Owner, Name> & ThisType<Owner>) => {
  for (const [name, value] of Object.entries(missing)) {
    if (!(name in owner)) Object.defineProperty(owner, name, { value, writable: true, configurable: true })
  }
}

const toIndex = (list: ArrayLike<unknown>, index: number) => index < 0 ? list.length + index : index

addMissingMethods(Array.prototype, {
  at(index) { return this[toIndex(this, index)] },
  findLast(test: Parameters<unknown[]['findLastIndex']>[0]) { return this[this.findLastIndex(test)] },
  findLastIndex(test) {
    let index = this.length - 1
    while (index >= 0 && !test(this[index], index, this)) index--
    return index
  },
  toReversed() { return [...this].reverse() },
  toSorted(compare) { return [...this].sort(compare) },
  toSpliced(...change: [number, number, ...unknown[]]) {
    const list = [...this]
    list.splice(...change)
    return list
  },
  with(index, value) {
    const list = [...this]
    list[toIndex(list, index)] = value
    return list
  },
})

addMissingMethods(String.prototype, {
  at(index) { return this[toIndex(this, index)] },
})

addMissingMethods(Map, {
  groupBy(items, keyOf) {
    const groups: ReturnType<typeof Map.groupBy<
      ReturnType<typeof keyOf>,
      typeof items extends Iterable<infer Item> ? Item : never
    >> = new Map()
    let index = 0
    for (const item of items) {
      const key = keyOf(item, index++)
      const group = groups.get(key)
      if (group) group.push(item)
      else groups.set(key, [item])
    }
    return groups
  },
})

addMissingMethods(AbortSignal, {
  timeout(milliseconds) {
    const controller = new AbortController()
    setTimeout(() => controller.abort(new DOMException('', 'TimeoutError')), milliseconds)
    return controller.signal
  },
})
