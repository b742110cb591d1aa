const ANCHOR_NAME = 'anchor-name'

/** Names an element as the anchor of a layer. One element may anchor several, so names are added and taken
 * away one by one. */
export function linkAnchor(anchor: Element, name: string): () => void {
  if (!(anchor instanceof HTMLElement || anchor instanceof SVGElement)) return () => undefined
  const { style } = anchor
  style.setProperty(ANCHOR_NAME, [...namesOf(style), name].join(', '))
  return () => {
    const others = namesOf(style).filter((other) => other !== name)
    if (others.length > 0) style.setProperty(ANCHOR_NAME, others.join(', '))
    else style.removeProperty(ANCHOR_NAME)
  }
}

function namesOf(style: CSSStyleDeclaration): string[] {
  const names = style.getPropertyValue(ANCHOR_NAME)
  return names && names !== 'none' ? names.split(',').map((name) => name.trim()) : []
}
