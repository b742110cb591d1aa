import { keepSceneBreaks } from '../../../shared/text/index.ts'
import { type ChangePreview, DocumentError } from '../../assistant/calls/index.ts'
import type { AnchorStrategy } from './edits/anchors.ts'
import {
  applyDocumentEdits,
  assertFits,
  type DocumentEdit,
  type Passage,
  type Replacement,
} from './edits/edits.ts'
import { normalizeEscapedProse } from './edits/escapes.ts'
import type { DocumentEntry, DocumentFamily, DocumentText, TextSetting } from './family.ts'
import type { DocumentQuery } from './locators.ts'

/** The whole text anew, some passages of it, or more behind its end. */
export type Change = { content: string } | { edits: DocumentEdit[] } | { added: string }
export type WriteInput = DocumentQuery & Change

/** What the author decides on, and what is written: worked out once, from the text as it was then. */
export interface PreparedWrite extends DocumentEntry, TextSetting {
  revision: string
  /** What goes, as it stood there; of a whole text it is everything. */
  passages: string[]
  /** The text had changed since the model read it, and the passages were still there. */
  rebased: boolean
  preview: ChangePreview
}

export interface ChangedText {
  text: string
  matchedBy?: AnchorStrategy[]
  replaced?: readonly Replacement[]
}

/**
 * The same change of a text that may have changed since it was judged: passages change wherever they still stand as they were,
 * a whole text is written over only when it is the one that was judged.
 */
export function changedAsJudged(
  now: DocumentText,
  change: Change,
  prepared: Pick<PreparedWrite, 'revision' | 'passages'> & TextSetting,
  family: DocumentFamily,
): ChangedText {
  const { revision, passages } = prepared
  const after = changed(now.text, change, family, prepared)
  const stands = passagesOf(now.text, after).every((passage, index) => passage === passages[index])
  if (now.revision === revision || (!('content' in change) && stands)) return after
  throw new DocumentError('CONFLICT', 'The document changed after review.')
}

export const passagesOf = (text: string, { replaced }: ChangedText): string[] =>
  replaced?.map(({ start, end }) => text.slice(start, end)) ?? []

export function changed(
  text: string,
  change: Change,
  { format: { maxChars }, mend: mendBy }: DocumentFamily,
  setting: TextSetting,
): ChangedText {
  const mend = (written: string, replaced: Passage, whole: string) =>
    mendBy?.(written, replaced, whole, setting) ?? written
  if ('edits' in change) return applyDocumentEdits(text, change.edits, { maxChars, mend })
  if ('added' in change) {
    const end = text.length
    const mended = mend(change.added, { start: end, end }, text)
    const newText = gapBefore(change.added, text) + withoutLeadingBreaks(mended).trimEnd()
    assertFits(text + newText, maxChars)
    return { text: text + newText, replaced: [{ start: end, end, newText }] }
  }
  assertFits(change.content, maxChars)
  return { text: mend(change.content, { start: 0, end: text.length }, text) }
}

export const withoutLeadingBreaks = (text: string): string => text.replace(/^(?:[^\S\n]*\n)+/, '')

/** What goes on behind a text begins a new paragraph, or with a blank line a new scene, where its blank lines say anything. */
function gapBefore(added: string, text: string): string {
  if (!text) return ''
  const given = normalizeEscapedProse(added)
  // The first point stands for the paragraph above.
  const seam = keepSceneBreaks(/^\s*\n/.test(given) ? `.${given}` : '.\n.', '.', text)
  const wanted = countLineBreaks(/^\.\s*/.exec(seam)![0])
  return '\n'.repeat(Math.max(0, wanted - countLineBreaks(text.slice(text.trimEnd().length))))
}

const countLineBreaks = (gap: string): number => gap.split('\n').length - 1
