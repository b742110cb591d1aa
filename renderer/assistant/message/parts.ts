import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { betweenTexts } from '../../../shared/text/index.ts'

/** An author's message is a list of these, in the field as in the record. Neighbouring texts are always one. */
export type ComposerPart =
  /** Earlier versions had chips for what is written out today. Such a word stands for itself. */
  { kind: 'text'; text: string; isChip?: true } | { kind: 'tag'; ref: AiAgentTaskReference }

/** The text as which a message is sent. */
export function serializeComposerParts(parts: readonly ComposerPart[]): string {
  return parts.map((part) => (part.kind === 'text' ? part.text : `@${part.ref.label}`)).join('')
}

export function hasWords(parts: readonly ComposerPart[]): boolean {
  return parts.some((part) => part.kind === 'tag' || part.text.trim() !== '')
}

export function joinParts(...lists: (readonly ComposerPart[])[]): ComposerPart[] {
  const joined: ComposerPart[] = []
  for (const part of lists.flat()) {
    const last = joined.at(-1)
    if (part.kind === 'text' && last?.kind === 'text' && !part.isChip && !last.isChip)
      joined[joined.length - 1] = { kind: 'text', text: last.text + part.text }
    else if (part.kind === 'tag' || part.text !== '') joined.push(part)
  }
  return joined
}

/** By it two references are the same one, whatever their labels say: a chapter may have been renamed in between. */
export function referenceIdentityKey(ref: AiAgentTaskReference): string {
  switch (ref.type) {
    case 'research_source':
      return `${ref.type}:${ref.sourceId}:${ref.revisionId}`
    case 'research_report':
      return `${ref.type}:${ref.reportId}:${ref.sectionId}`
    case 'template':
      return `${ref.type}:${ref.templateId}`
    case 'deconstruction':
      return `${ref.type}:${ref.url ?? ref.fileId ?? ref.label}`
    case 'chapter':
      return `${ref.type}:${ref.projectId}:${ref.chapterId}`
    case 'asset':
      return `${ref.type}:${ref.projectId}:${ref.assetId}`
    case 'outline':
      return `${ref.type}:${ref.projectId}:${ref.outlineId}`
    case 'selection':
      return `${ref.type}:${ref.projectId}:${ref.chapterId}:${ref.text}`
    case 'project':
    case 'reference_project':
    case 'latest_written_chapter':
      return `${ref.type}:${ref.projectId}`
  }
}

/** What a message points at, each thing once. */
export function extractComposerReferences(parts: readonly ComposerPart[]): AiAgentTaskReference[] {
  const references = new Map<string, AiAgentTaskReference>()
  for (const part of parts) {
    if (part.kind !== 'tag') continue
    const key = referenceIdentityKey(part.ref)
    if (!references.has(key)) references.set(key, part.ref)
  }
  return [...references.values()]
}

/** The suggestion takes the place of all text; what the author has pointed at stays. */
export function replaceComposerTextWithSuggestion(
  parts: readonly ComposerPart[],
  suggestion: string,
): ComposerPart[] {
  const place = parts.findIndex(({ kind }) => kind === 'text')
  const before = place < 0 ? parts : parts.slice(0, place)
  const after = place < 0 ? [] : parts.slice(place).filter(({ kind }) => kind === 'tag')
  return joinParts(before, [{ kind: 'text', text: suggestion }], after)
}

/** Behind what stands there. */
export function appendDictatedText(parts: readonly ComposerPart[], spoken: string): ComposerPart[] {
  const last = parts.at(-1)
  const before = last?.kind === 'text' ? last.text : ''
  return joinParts(parts, [{ kind: 'text', text: betweenTexts(before, spoken) }])
}
