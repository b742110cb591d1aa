import type { ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import {
  type ComposerPart,
  joinParts,
  leadingCommandRange,
  serializeComposerParts,
} from '../../message/index.ts'

/** The skill that takes a book apart. */
export const DECONSTRUCT = 'deconstruct'

/** Whether a file that joins this message is a book to be read, and no attachment. */
export const takesBookApart = (parts: readonly ComposerPart[]): boolean =>
  leadingCommandRange(serializeComposerParts(parts), [{ name: DECONSTRUCT }]) !== undefined

/** One message is about one book: the new one takes the place of another. */
export function withBook(
  parts: readonly ComposerPart[],
  { id: sourceId, revisionId, title: label }: ReferenceSourceSummary,
): ComposerPart[] {
  const others = parts.filter((part) => part.kind === 'text' || part.ref.type !== 'research_source')
  const gap = /\S$/.test(serializeComposerParts(others)) ? ' ' : ''
  const ref = { type: 'research_source', sourceId, revisionId, label } as const
  return joinParts(others, [
    { kind: 'text', text: gap },
    { kind: 'tag', ref },
  ])
}
