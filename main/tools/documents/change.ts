import type { ChangePreview } from '../../assistant/calls/index.ts'
import type { AnchorStrategy } from './edits/anchors.ts'
import { applyDocumentEdits, assertFits, type DocumentEdit, type Replacement } from './edits/edits.ts'
import type { DocumentEntry, DocumentFamily } from './family.ts'
import type { DocumentQuery } from './locators.ts'

/** The whole text anew, or some passages of it. */
export type Change = { content: string } | { edits: DocumentEdit[] }
export type WriteInput = DocumentQuery & Change

/** What the author decides on, and what is written: worked out once, from the text as it was then. */
export interface PreparedWrite extends DocumentEntry {
  revision: string
  /** The text had changed since the model read it, and the passages were still there. */
  rebased: boolean
  preview: ChangePreview
}

export interface ChangedText {
  text: string
  matchedBy?: AnchorStrategy[]
  replaced?: readonly Replacement[]
}

export function changed(
  text: string,
  change: Change,
  { format: { maxChars }, mend }: DocumentFamily,
): ChangedText {
  if ('edits' in change) return applyDocumentEdits(text, change.edits, { maxChars, mend })
  assertFits(change.content, maxChars)
  return { text: mend?.(change.content, text, text) ?? change.content }
}
