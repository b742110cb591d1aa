import type { Length } from './spacing.ts'

const LENGTH = /^-?(\d+(\.\d+)?|\.\d+)[a-z]+$/
const LENGTH_FUNCTION = /^(calc|min|max|clamp)\(/

/**
 * Whether a content width can be reckoned with inside the content's own padding. There a percentage would mean
 * something else, and a keyword nothing.
 */
export function supportsInternalContentWidthAlignment(width: Length | undefined): boolean {
  if (width === undefined || typeof width === 'number') return true
  const text = width.trim().toLowerCase()
  if (text.includes('%')) return false
  return text === '0' || LENGTH.test(text) || LENGTH_FUNCTION.test(text)
}
