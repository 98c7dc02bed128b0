/**
 * Runs in a page before its own scripts: takes away what either iOS 15 or Chrome 100 lacks,
 * so that a road fails where the app relies on it.
 */
export const becomeOlder = () => {
  const forget = (owner: object | undefined, ...names: PropertyKey[]) => {
    for (const name of names) if (owner) Reflect.deleteProperty(owner, name)
  }
  const lists = ['at', 'findLast', 'findLastIndex', 'toReversed', 'toSorted', 'toSpliced', 'with']
  forget(Array.prototype, ...lists)
  forget(Object.getPrototypeOf(Uint8Array.prototype), ...lists)
  forget(String.prototype, 'at', 'isWellFormed', 'toWellFormed')
  forget(
    Object.getPrototypeOf(Object.getPrototypeOf([].values())),
    'drop', 'every', 'filter', 'find', 'flatMap', 'forEach', 'map', 'reduce', 'some', 'take', 'toArray',
  )
  forget(Set.prototype, 'difference', 'intersection', 'isDisjointFrom', 'isSubsetOf', 'isSupersetOf', 'symmetricDifference', 'union')
  forget(Map.prototype, 'getOrInsert', 'getOrInsertComputed')
  forget(Uint8Array, 'fromBase64', 'fromHex')
  forget(Uint8Array.prototype, 'toBase64', 'toHex')
  forget(Array, 'fromAsync')
  forget(Map, 'groupBy')
  forget(Object, 'groupBy', 'hasOwn')
  forget(Promise, 'try', 'withResolvers')
  forget(Math, 'f16round', 'sumPrecise')
  forget(Error, 'isError')
  forget(RegExp, 'escape')
  forget(Intl, 'DurationFormat', 'supportedValuesOf')
  forget(AbortSignal, 'any', 'timeout')
  forget(AbortSignal.prototype, 'throwIfAborted')
  forget(URL, 'canParse', 'parse')
  forget(Response, 'json')
  for (const { prototype } of [Blob, Request, Response]) forget(prototype, 'bytes')
  forget(Crypto.prototype, 'randomUUID')
  forget(Navigator.prototype, 'locks')
  forget(Document.prototype, 'startViewTransition')
  // But for checkVisibility, by which the tests themselves find what is in sight.
  forget(Element.prototype, 'setHTML', 'setHTMLUnsafe')
  forget(HTMLElement.prototype, 'hidePopover', 'inert', 'showPopover', 'togglePopover')
  forget(HTMLDialogElement.prototype, 'close', 'show', 'showModal')
  forget(HTMLInputElement.prototype, 'showPicker')
  forget(ReadableStream.prototype, 'values', Symbol.asyncIterator)
  forget(
    globalThis,
    'BarcodeDetector', 'BroadcastChannel', 'CompressionStream', 'DecompressionStream', 'Iterator', 'OffscreenCanvas',
    'cancelIdleCallback', 'reportError', 'requestIdleCallback', 'scheduler', 'structuredClone',
  )
  // The build writes a pattern that such phones can't read as RegExp(…), with `new` or without:
  // they would fail where it is used, or at once.
  const read = (Pattern: RegExpConstructor, [source, flags]: [string | RegExp, string?]) => {
    if (/\(\?<[=!]/.test(String(source)) || flags?.includes('v')) throw new SyntaxError(`Older phones can't read the pattern ${source}`)
    return new Pattern(source, flags)
  }
  globalThis.RegExp = new Proxy(RegExp, {
    construct: read,
    apply: (Pattern, _, pattern: [string | RegExp, string?]) => read(Pattern, pattern),
  })
}
