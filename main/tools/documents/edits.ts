/*
 * Replaces quoted passages of a text and cuts the excerpts that show a change. The schema admits
 * one to twenty edits, none with an empty `oldText`. Passages are located in the text as given and
 * sorted by place before the result is built, so no edit sees what another wrote. A refusal
 * throws, so no half-edited text comes back.
 */
import { z } from 'zod'
import { type ChangePreview, DocumentError } from '../../assistant/calls/index.ts'

export const documentEdits = z
  .array(
    z.strictObject({
      oldText: z.string().min(1).describe('Exact text in the original document; must occur once.'),
      newText: z.string().describe('Replacement text; empty string deletes the match.'),
    }),
  )
  .min(1)
  .max(20)

export type DocumentEdits = z.infer<typeof documentEdits>

/** Replaces passages of a text, all or none. Each must occur once: nobody guesses which one was meant. */
export function applyDocumentEdits(text: string, edits: DocumentEdits): string {
  const places = edits
    .map(({ oldText, newText }, index) => {
      const start = text.indexOf(oldText)
      const field = `edits.${index}.oldText`
      if (start < 0) refuse('ANCHOR_NOT_FOUND', 'The passage does not occur in the document.', field)
      // Searching on from `start + 1`, not from the end of the match, also counts copies that
      // overlap: `aa` stands twice in `aaa`.
      if (text.includes(oldText, start + 1))
        refuse(
          'ANCHOR_AMBIGUOUS',
          'The passage occurs more than once. Quote more of its surroundings.',
          field,
        )
      return { start, end: start + oldText.length, newText }
    })
    .toSorted((one, other) => one.start - other.start)
  let result = ''
  let end = 0
  for (const place of places) {
    // Passages may touch, as 0 to 4 and 4 to 9 do. The same passage sent twice has one start and
    // is refused here.
    if (place.start < end) refuse('OVERLAPPING_EDITS', 'Two passages overlap. Send them as one.', 'edits')
    result += text.slice(end, place.start) + place.newText
    end = place.end
  }
  return result + text.slice(end)
}

function refuse(code: string, message: string, field: string): never {
  throw new DocumentError(code, message, { issues: [{ code, field, message }] })
}

const EXCERPT_LENGTH = 2000
const CONTEXT_LENGTH = 100

/** Both texts from a little before the first character in which they differ. */
export function previewChange(before: string, after: string): ChangePreview {
  let same = 0
  // Needs no bound for `after`: past its end the index gives undefined, which equals no character.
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
