/** Called with the platform's entry when the size changes, and once at registration with `target` alone:
 * measure the element, do not read sizes from the entry. */
type ResizeCallback = (entry: Pick<ResizeObserverEntry, 'target'>) => void

// One observer serves every measuring component of the page. Registrations are counted, so a callback that
// is registered twice for an element is called once per change and stays until its second release.
const callbacks = new Map<Element, Map<ResizeCallback, number>>()
let observer: ResizeObserver | undefined

/** The page's observer, or nothing where the platform cannot observe sizes. */
export function getObserver(): ResizeObserver | undefined {
  if (typeof ResizeObserver === 'undefined') return undefined
  observer ??= new ResizeObserver((entries) => {
    for (const entry of entries) {
      // A copy: callbacks may unsubscribe while they are being called.
      for (const callback of Array.from(callbacks.get(entry.target)?.keys() ?? [])) callback(entry)
    }
  })
  return observer
}

/** Watches the size of an element and answers the function that ends it. */
export function observeResize(element: Element, callback: ResizeCallback): () => void {
  const counts = callbacks.get(element) ?? new Map<ResizeCallback, number>()
  callbacks.set(element, counts)
  counts.set(callback, (counts.get(callback) ?? 0) + 1)
  getObserver()?.observe(element)
  callback({ target: element })

  let isSubscribed = true
  return () => {
    if (!isSubscribed) return
    isSubscribed = false
    unobserveResize(element, callback)
  }
}

/** Takes back one registration of the callback, or all of the element's when none is named. */
export function unobserveResize(element: Element, callback?: ResizeCallback): void {
  if (callback) {
    const counts = callbacks.get(element)
    const count = counts?.get(callback)
    if (!counts || !count) return
    if (count > 1) {
      counts.set(callback, count - 1)
      return
    }
    counts.delete(callback)
    if (counts.size > 0) return
  }
  callbacks.delete(element)
  observer?.unobserve(element)
  if (callbacks.size === 0) {
    observer?.disconnect()
    observer = undefined
  }
}
