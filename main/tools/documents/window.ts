import { DocumentError } from '../../assistant/calls/index.ts'
import { sliceToolResultText } from '../../assistant/record/index.ts'

export const MAX_WINDOW = 16_000

/**
 * Of the 64 KiB that a model gets of a result, what a page of text may take. A longer one would reach the model with a hole
 * in its middle, and still count as shown.
 */
const MAX_BYTES = 52 * 1024

/** One page of a text. */
export function readDocumentWindow(text: string, offset = 0, limit = 8000) {
  const { length: totalChars } = text
  if (offset > totalChars)
    throw new DocumentError('INVALID_WINDOW', 'Use a valid offset and a limit from 1 to 16000 characters.')
  let page = sliceToolResultText(text, offset, limit)
  for (;;) {
    const bytes = Buffer.byteLength(JSON.stringify(page.text))
    if (bytes <= MAX_BYTES) break
    // One less, since a slice may be one longer than asked for.
    page = sliceToolResultText(text, offset, Math.floor((page.text.length * MAX_BYTES) / bytes) - 1)
  }
  const end = page.offset + page.text.length
  return { content: page.text, offset: page.offset, totalChars, nextOffset: end < totalChars ? end : null }
}
