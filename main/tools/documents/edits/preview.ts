import type { ChangePreview } from '../../../assistant/calls/index.ts'

const EXCERPT_LENGTH = 2000
const CONTEXT_LENGTH = 100

/** Both texts from a little before the first character in which they differ. */
export function previewChange(before: string, after: string): ChangePreview {
  let same = 0
  while (same < before.length && before[same] === after[same]) same++
  const offset = Math.max(0, same - CONTEXT_LENGTH)
  const end = offset + EXCERPT_LENGTH
  return {
    before: before.slice(offset, end),
    after: after.slice(offset, end),
    offset,
    totalChars: after.length,
    truncated: offset > 0 || Math.max(before.length, after.length) > end,
  }
}
