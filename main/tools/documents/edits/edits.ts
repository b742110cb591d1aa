import { z } from 'zod'
import { DocumentError } from '../../../assistant/calls/index.ts'
import { type AnchorMatch, type AnchorStrategy, AnchorText, findDocumentAnchor } from './anchors.ts'
import { normalizeEscapedProse } from './escapes.ts'

export const documentEdits = z
  .array(
    z.strictObject({
      oldText: z.string().min(1).describe('Exact text in the original document; must occur once.'),
      newText: z.string().describe('Replacement text; empty string deletes the match.'),
    }),
  )
  .min(1)
  .max(20)

export type DocumentEdit = z.infer<typeof documentEdits>[number]

interface EditedText {
  text: string
  /** How each passage was found, in the order of the edits. */
  matchedBy: AnchorStrategy[]
  /** What was replaced, by where it stood. */
  replaced: readonly Replacement[]
}

/** Where in a text it stands. */
export interface Passage {
  start: number
  end: number
}

export interface Replacement extends Passage {
  newText: string
}

interface TextRules {
  maxChars: number
  mend?: ((written: string, replaced: Passage, whole: string) => string) | undefined
}

/** Replaces passages of a text, all or none. */
export function applyDocumentEdits(
  text: string,
  edits: readonly DocumentEdit[],
  { maxChars, mend = (written) => written }: TextRules,
): EditedText {
  const source = new AnchorText(text)
  const matches = edits.map(({ oldText }, index) => findDocumentAnchor(source, oldText, index))
  const replaced = matches
    .map((match, index) => {
      const { start, end, newText } = replacementOf(text, match, edits[index]!)
      return withoutEmptyLine(text, { start, end, newText: mend(newText, { start, end }, text) })
    })
    .toSorted((one, other) => one.start - other.start)
  let result = ''
  let end = 0
  for (const place of replaced) {
    if (place.start < end)
      throw new DocumentError(
        'OVERLAPPING_EDITS',
        'Edit anchors overlap in the original document. No edits were saved.',
      )
    result += text.slice(end, place.start) + place.newText
    end = place.end
  }
  result += text.slice(end)
  const last = replaced.at(-1)!
  // Behind the last line there is no break, but one before it.
  if (last.end === text.length && !text.endsWith('\n') && isWholeLine(text, last))
    result = result.replace(/\n$/, '')
  assertFits(result, maxChars)
  return { text: result, matchedBy: matches.map(({ matchedBy }) => matchedBy), replaced }
}

/** A line that is deleted whole takes its break along: an empty one would end a scene there. */
function withoutEmptyLine(text: string, place: Replacement): Replacement {
  return isWholeLine(text, place) && text[place.end] === '\n' ? { ...place, end: place.end + 1 } : place
}

const isWholeLine = (text: string, { start, newText }: Replacement) =>
  newText === '' && (start === 0 || text[start - 1] === '\n')

export function assertFits({ length }: string, maxChars: number): void {
  if (length > maxChars)
    throw new DocumentError(
      'DOCUMENT_TOO_LARGE',
      `Document exceeds its ${maxChars} character limit. No edits were saved.`,
    )
}

/**
 * Whoever copied a passage inexactly wrote its replacement the same way: with the same escapes, and with white space at
 * its ends that stands for the document's own, which stays. A break that only the replacement brings is meant.
 */
function replacementOf(
  text: string,
  { start, end, matchedBy }: AnchorMatch,
  { oldText, newText }: DocumentEdit,
): Replacement {
  if (matchedBy === 'exact') return { start, end, newText }
  const sent = normalizeEscapedProse(oldText)
  const found = text.slice(start, end)
  const place = { start, end, newText: withOwnGaps(normalizeEscapedProse(oldText, newText), sent, found) }
  if (/^\s/.test(sent)) {
    place.start += found.length - found.trimStart().length
    place.newText = place.newText.trimStart()
  }
  if (/\s$/.test(sent)) {
    place.end -= found.length - found.trimEnd().length
    place.newText = place.newText.trimEnd()
  }
  return place
}

const GAP = /\s*\n\s*/g

/** Where a change leaves a break between paragraphs as it was sent, the document's own stays: a blank line means something. */
function withOwnGaps(next: string, sent: string, found: string): string {
  const [own, before, after] = [found, sent, next].map((text) => text.trim().match(GAP) ?? [])
  if (own!.length !== before!.length || own!.length !== after!.length) return next
  const [lead, end] = [next.length - next.trimStart().length, next.trimEnd().length]
  let at = 0
  const inner = next.slice(lead, end).replace(GAP, (gap) => {
    const [kept, was] = [own![at]!, before![at++]!]
    return hasBlankLine(gap) === hasBlankLine(was) && hasBlankLine(gap) !== hasBlankLine(kept) ? kept : gap
  })
  return next.slice(0, lead) + inner + next.slice(end)
}

const hasBlankLine = (gap: string): boolean => gap.indexOf('\n') !== gap.lastIndexOf('\n')
