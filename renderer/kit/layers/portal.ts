import type { CSSProperties } from 'react'

/** Elements that must not hold a layer: their content is part of a press, of a name, or of a line of text. */
const UNSAFE_HOSTS = new Set(
  'a button label summary select option legend p h1 h2 h3 h4 h5 h6 svg math'.split(' '),
)

/** Where a layer that is declared inside `inlineParent` must go: beside the outermost unsafe host, or nowhere
 * else when there is none. */
export function resolveLayerPortalTarget(inlineParent: Element | null | undefined): Element | undefined {
  let outermost: Element | undefined
  for (let element = inlineParent; element; element = element.parentElement) {
    if (UNSAFE_HOSTS.has(element.tagName.toLowerCase())) outermost = element
  }
  return outermost?.parentElement ?? undefined
}

/** Keeps the direction and the writing mode of the place where the layer was declared. */
export function readPortalWritingContext(
  element: Element,
  portalTarget: Element,
): Pick<CSSProperties, 'direction' | 'writingMode'> | undefined {
  const view = element.ownerDocument.defaultView
  if (!view) return undefined
  const own = view.getComputedStyle(element)
  const target = view.getComputedStyle(portalTarget)
  return {
    ...(own.direction !== target.direction && { direction: own.direction as CSSProperties['direction'] }),
    ...(own.writingMode !== target.writingMode && {
      writingMode: own.writingMode as CSSProperties['writingMode'],
    }),
  }
}
