import { z } from 'zod'
import { DocumentError } from '../../../assistant/calls/index.ts'
import { alignLines } from '../../../novel/index.ts'
import {
  type AnchorMatch,
  type AnchorStrategy,
  AnchorText,
  findDocumentAnchor,
  findEverywhere,
} from './anchors.ts'
import { normalizeEscapedProse } from './escapes.ts'

const edit = z.strictObject({
  oldText: z.string().min(1).describe('Exact text in the original document; must occur once.'),
  newText: z.string().describe('Replacement text; empty string deletes the match.'),
  replaceAll: z.boolean().optional().describe('Change every place where oldText stands, such as a name.'),
})

export const documentEdits = z.array(edit).min(1).max(20)

export type DocumentEdit = z.infer<typeof edit>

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
  mend?: (written: string, replaced: Passage, whole: string) => string
}

/** Replaces passages of a text, all or none. */
export function applyDocumentEdits(
  text: string,
  edits: readonly DocumentEdit[],
  { maxChars, mend = (written) => written }: TextRules,
): EditedText {
  const source = new AnchorText(text)
  const matches = edits.map(({ oldText, replaceAll }, index) => {
    const places = replaceAll ? findEverywhere(source, oldText) : []
    return places.length ? places : [findDocumentAnchor(source, oldText, index)]
  })
  const replaced = matches
    .flatMap((places, index) => places.map((place) => replacementOf(text, place, edits[index]!)))
    .map(({ start, end, newText }) => ({ start, end, newText: mend(newText, { start, end }, text) }))
    .toSorted((one, other) => one.start - other.start)
  // What a deletion has parted.
  const parts = ['']
  let [end, kept] = [0, 0]
  for (const place of replaced) {
    if (place.start < end)
      throw new DocumentError(
        'OVERLAPPING_EDITS',
        'Edit anchors overlap in the original document. No edits were saved.',
      )
    const gone = place.newText.trim() === '' && wholeParagraphs(text, place)
    parts[parts.length - 1] += text.slice(kept, (gone || place).start) + (gone ? '' : place.newText)
    if (gone) parts.push('')
    kept = (gone || place).end
    end = place.end
  }
  parts[parts.length - 1] += text.slice(kept)
  const result = joined(parts)
  assertFits(result, maxChars)
  return { text: result, matchedBy: matches.map(([place]) => place!.matchedBy), replaced }
}

/** Where they stand without the gaps around them. Undefined where something else stands in their lines. */
function wholeParagraphs(text: string, { start, end }: Passage): Passage | undefined {
  const passage = text.slice(start, end)
  const words = { start: end - passage.trimStart().length, end: start + passage.trimEnd().length }
  if (passage.trim() === '') return undefined
  const lineStart = words.start && text.lastIndexOf('\n', words.start - 1) + 1
  const [restOfLine = ''] = text.slice(words.end).split('\n', 1)
  return (text.slice(lineStart, words.start) + restOfLine).trim() === '' ? words : undefined
}

/**
 * Between what whole paragraphs have parted stays one gap, the larger one: an empty paragraph would end a scene, and one that
 * ended before them still does.
 */
function joined(parts: readonly string[]): string {
  const whole = parts.reduce((before, after) => {
    const [head, tail] = [before.trimEnd(), after.trimStart()]
    const [above, below] = [before.slice(head.length), after.slice(0, after.length - tail.length)].map(
      (gap) => gap.slice(0, gap.lastIndexOf('\n') + 1),
    ) as [string, string]
    return head + (head && (above.length > below.length ? above : below)) + after.slice(below.length)
  })
  const last = parts.at(-1)!
  return parts.length > 1 && last.trim() === '' ? whole.trimEnd() + last : whole
}

export function assertFits({ length }: string, maxChars: number): void {
  if (length > maxChars)
    throw new DocumentError(
      'DOCUMENT_TOO_LARGE',
      `Document exceeds its ${maxChars} character limit. No edits were saved.`,
    )
}

/**
 * Whoever copied a passage inexactly wrote its replacement the same way: with the same escapes, and with signs and gaps that
 * stand for the document's own, which stay. A break that only the replacement brings is meant.
 */
function replacementOf(
  text: string,
  { start, end }: AnchorMatch,
  { oldText, newText }: DocumentEdit,
): Replacement {
  const found = text.slice(start, end)
  if (found === oldText) return { start, end, newText }
  const place = { start, end }
  let copied = normalizeEscapedProse(oldText)
  let changed = normalizeEscapedProse(oldText, newText)
  if (/^\s/.test(copied)) {
    place.start += found.length - found.trimStart().length
    ;[copied, changed] = [copied.trimStart(), changed.trimStart()]
  }
  if (/\s$/.test(copied)) {
    place.end -= found.length - found.trimEnd().length
    ;[copied, changed] = [copied.trimEnd(), changed.trimEnd()]
  }
  return { ...place, newText: changeOf(copied, changed, text.slice(place.start, place.end)) }
}

/** Words, gaps, and signs, some of which are written twice. */
const PIECES = /[\p{L}\p{M}\p{N}\u00ad\u200b\u2060]+|\s+|\.{3}|…{1,2}|[—―─]{1,2}|[-‐‑‒–−]{1,2}|[^]/gu

const piecesOf = (text: string): string[] => text.match(PIECES) ?? []

/** What its copy and the changed one have in common stays as it was. */
function changeOf(copied: string, changed: string, found: string): string {
  const [own, before, after] = [piecesOf(found), piecesOf(copied), piecesOf(changed)]
  if (own.length !== before.length) return changed
  for (const [at, place] of alignLines(before, after)) after[place] = own[at]!
  return after.join('')
}
