import type { CSSProperties } from 'react'

/** Sizes that the browser finds by itself, and values that any property takes. */
const SIZING_KEYWORDS = new Set([
  'auto',
  'min-content',
  'max-content',
  'fit-content',
  'stretch',
  '-webkit-fill-available',
  'inherit',
  'initial',
  'unset',
  'revert',
  'revert-layer',
])

/**
 * A menu grows with its content: a length is the least it takes, and never more than the maximum. Only a
 * sizing keyword fixes the width as it stands.
 */
export function resolveMenuWidth(menuWidth: number | string | undefined, maximum: string): CSSProperties {
  if (menuWidth === undefined) return {}
  if (typeof menuWidth === 'number') return { minWidth: `min(${menuWidth}px, ${maximum})` }
  const width = menuWidth.trim()
  const keyword = width.toLowerCase()
  if (SIZING_KEYWORDS.has(keyword) || keyword.startsWith('fit-content(')) return { inlineSize: width }
  return { minWidth: `min(${width}, ${maximum})` }
}
