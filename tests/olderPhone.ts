/**
 * Removes browser features that iOS 15 or Chrome 100 doesn't have, so that end-to-end tests fail if the app uses them. Runs
 * in a page before its own scripts.
 */
export const removeNewBrowserFeatures = () => {
  const removeProperties = (owner: object | undefined, ...names: PropertyKey[]) => {
    for (const name of names) if (owner) Reflect.deleteProperty(owner, name)
  }
  const arrayMethods = ['at', 'findLast', 'findLastIndex', 'toReversed', 'toSorted', 'toSpliced', 'with']
  removeProperties(Array.prototype, ...arrayMethods)
  removeProperties(Object.getPrototypeOf(Uint8Array.prototype), ...arrayMethods)
  removeProperties(String.prototype, 'at', 'isWellFormed', 'toWellFormed')
  removeProperties(
    Object.getPrototypeOf(Object.getPrototypeOf([].values())),
    'drop', 'every', 'filter', 'find', 'flatMap', 'forEach', 'map', 'reduce', 'some', 'take', 'toArray',
  )
  removeProperties(Set.prototype, 'difference', 'intersection', 'isDisjointFrom', 'isSubsetOf', 'isSupersetOf', 'symmetricDifference', 'union')
  removeProperties(Map.prototype, 'getOrInsert', 'getOrInsertComputed')
  removeProperties(Uint8Array, 'fromBase64', 'fromHex')
  removeProperties(Uint8Array.prototype, 'toBase64', 'toHex')
  removeProperties(Array, 'fromAsync')
  removeProperties(Map, 'groupBy')
  removeProperties(Object, 'groupBy', 'hasOwn')
  removeProperties(Promise, 'try', 'withResolvers')
  removeProperties(Math, 'f16round', 'sumPrecise')
  removeProperties(Error, 'isError')
  removeProperties(RegExp, 'escape')
  removeProperties(Intl, 'DurationFormat', 'supportedValuesOf')
  removeProperties(AbortSignal, 'any', 'timeout')
  removeProperties(AbortSignal.prototype, 'throwIfAborted')
  removeProperties(URL, 'canParse', 'parse')
  removeProperties(Response, 'json')
  for (const { prototype } of [Blob, Request, Response]) removeProperties(prototype, 'bytes')
  removeProperties(Crypto.prototype, 'randomUUID')
  removeProperties(Navigator.prototype, 'locks')
  removeProperties(Document.prototype, 'startViewTransition')
  // `checkVisibility` stays, although older phones don't have it: the tests use it to find visible elements.
  removeProperties(Element.prototype, 'setHTML', 'setHTMLUnsafe')
  removeProperties(HTMLElement.prototype, 'hidePopover', 'inert', 'showPopover', 'togglePopover')
  removeProperties(HTMLDialogElement.prototype, 'close', 'show', 'showModal')
  removeProperties(HTMLInputElement.prototype, 'showPicker')
  removeProperties(ReadableStream.prototype, 'values', Symbol.asyncIterator)
  removeProperties(
    globalThis,
    'BarcodeDetector', 'BroadcastChannel', 'CompressionStream', 'DecompressionStream', 'Iterator', 'OffscreenCanvas',
    'cancelIdleCallback', 'reportError', 'requestIdleCallback', 'scheduler', 'structuredClone',
  )
  // The build turns patterns that older phones can't read into calls of `RegExp`, with or without `new`. There the app would
  // fail, so these calls fail here too.
  const createPattern = (Pattern: RegExpConstructor, [source, flags]: [string | RegExp, string?]) => {
    if (/\(\?<[=!]/.test(String(source)) || flags?.includes('v')) throw new SyntaxError(`Older phones can't read the pattern ${source}`)
    return new Pattern(source, flags)
  }
  globalThis.RegExp = new Proxy(RegExp, {
    construct: createPattern,
    apply: (Pattern, _, pattern: [string | RegExp, string?]) => createPattern(Pattern, pattern),
  })
}
