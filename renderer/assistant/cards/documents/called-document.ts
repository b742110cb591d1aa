import type { DocumentKind } from '../../../../shared/assistant/index.ts'
import { PITCH_BRIEF_SECTION_KEYS, type PitchSectionKey } from '../../../../shared/assistant/pitch-brief.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedJson, parsedRecord } from '../../../../shared/json.ts'
import type { MessageKey, Translate } from '../../../shell/index.ts'
import { textOf } from '../result.ts'

/** The text that a call is about. */
export interface CalledDocument {
  kind: string | undefined
  /** As the author has called it; what every novel has one of goes by its kind. */
  title: string | undefined
  /** Of a chapter whose title is not the only one of its kind. */
  number?: number
  /** Which part of the story pitch it is. */
  section?: PitchSectionKey
}

const KINDS: Record<DocumentKind, MessageKey> = {
  'project-rules': 'ai.assistant.document.kind.rules',
  'project-synopsis': 'ai.assistant.document.kind.overview',
  chapter: 'ai.assistant.document.kind.chapter',
  'chapter-outline': 'ai.assistant.document.kind.chapterOutline',
  'chapter-story': 'ai.assistant.document.kind.storyRecord',
  'chapter-sync': 'ai.assistant.document.kind.storyRecord',
  'volume-outline': 'ai.assistant.document.kind.volumeOutline',
  skill: 'ai.assistant.document.kind.skill',
  'skill-reference': 'ai.assistant.document.kind.skillReference',
  template: 'templates.kind',
  'template-plan': 'templates.plan.title',
  'research-report': 'ai.assistant.composer.refTypeReport',
  format: 'ai.assistant.document.kind.format',
  'pitch-section': 'ai.pitchBrief.title',
  'earlier-draft': 'ai.assistant.document.kind.draft',
  'research-notes': 'ai.assistant.document.kind.researchNotes',
}

export const documentKindKey = (kind: unknown): MessageKey =>
  KINDS[kind as DocumentKind] ?? 'ai.assistant.document.kind.other'

/** How a text without a title of the author's is called. */
export const documentNameOf = ({ kind, section }: CalledDocument, t: Translate): string =>
  [t(documentKindKey(kind)), section && t(`ai.pitchBrief.${section}`)].filter(Boolean).join(' · ')

/** The program itself has named these, in the language of the conversation. */
const UNTITLED = new Set<unknown>(['project-rules', 'project-synopsis', 'format', 'pitch-section'])

/** A model names what it writes before it writes, so that much is known from the first piece on. */
const HEAD_LENGTH = 2000

export function documentOf({ argsText, resultPreview, interaction }: ToolItem): CalledDocument {
  const head = argsText.slice(0, HEAD_LENGTH)
  const kind = memberOf(head, 'kind')
  const proposed =
    interaction?.kind === 'approval' ? parsedRecord(interaction.inputPreview).target : undefined
  // Some calls name what they change by a sign that only the program can read.
  const { title, details } = {
    ...(proposed as { title?: unknown; details?: unknown }),
    ...parsedRecord(resultPreview),
  }
  // Settlements of earlier versions named their chapter here.
  const { chapterTitle } = isRecord(details) ? details : {}
  // A model may write a name in its own way; what it has reached says its own.
  const name = textOf(title) ?? memberOf(head, 'name')
  const [, number] = /"number"\s*:\s*"?(\d+)/.exec(head) ?? []
  return {
    kind,
    ...(number !== undefined && { number: Number(number) }),
    title: UNTITLED.has(kind) ? undefined : (name ?? textOf(chapterTitle)),
    section:
      kind === 'pitch-section'
        ? PITCH_BRIEF_SECTION_KEYS.find((key) => key === name?.toLowerCase())
        : undefined,
  }
}

/** A text member of arguments that may still grow; undefined until it is whole. */
function memberOf(json: string, name: string): string | undefined {
  const literal = new RegExp(`"${name}"\\s*:\\s*("(?:[^"\\\\]|\\\\.)*")`).exec(json)?.[1]
  return literal && textOf(parsedJson(literal))
}
