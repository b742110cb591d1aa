import { observeResize } from '../hooks/resize.ts'

const ATTRIBUTES = ['class', 'dir', 'hidden', 'style']

/**
 * Calls back, at most once per frame, after anything that can change how far the content reaches beyond the
 * viewport or where the viewport stands in it.
 */
export function observeScrollArea(
  viewport: HTMLElement,
  content: HTMLElement,
  measure: () => void,
): () => void {
  const document = viewport.ownerDocument
  const window = document.defaultView
  if (!window) return () => undefined

  let frame: number | undefined
  let isActive = true
  const schedule = () => {
    if (!isActive || frame !== undefined) return
    frame = window.requestAnimationFrame(() => {
      frame = undefined
      measure()
    })
  }

  const listeners = new AbortController()
  const listen = (target: EventTarget | null, types: string[], options?: AddEventListenerOptions) => {
    for (const type of types) {
      target?.addEventListener(type, schedule, { passive: true, signal: listeners.signal, ...options })
    }
  }
  listen(viewport, ['scroll'])
  listen(window, ['resize'])
  listen(window.visualViewport, ['resize'])
  // Pictures do not tell their ancestors when they have loaded, except on the way down.
  listen(content, ['load'], { capture: true })
  listen(viewport, ['transitionend', 'animationend'])
  listen(document.fonts, ['loadingdone'])
  void document.fonts?.ready.then(schedule)

  const mutations = new MutationObserver(schedule)
  mutations.observe(content, {
    attributes: true,
    attributeFilter: ATTRIBUTES,
    characterData: true,
    childList: true,
    subtree: true,
  })
  for (let element: Element | null = viewport; element; element = element.parentElement) {
    mutations.observe(element, { attributes: true, attributeFilter: ATTRIBUTES })
  }

  const endResize = [viewport, content].map((element) => observeResize(element, schedule))

  return () => {
    isActive = false
    if (frame !== undefined) window.cancelAnimationFrame(frame)
    for (const end of endResize) end()
    mutations.disconnect()
    listeners.abort()
  }
}
