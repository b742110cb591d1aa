/*
 * Rebuilds from a stored call the text that it wrote, changed or deleted. `writtenTextOf` finds
 * the tool in `TEXTS` and runs its function, which settles the kind and title of the text. The
 * passages come from `passagesOf`, except for a pitch, which has one for each section.
 */
import { PITCH_BRIEF_SECTION_KEYS, type PitchSectionKey } from '../../../../shared/assistant/pitch-brief.ts'
import { isRecord } from '../../../../shared/json.ts'
import type { MessageKey } from '../../../shell/index.ts'
import type { CalledDocument } from '../documents/called-document.ts'
import { recordsOf, textOf } from '../result.ts'
import type { Told } from './changes.ts'

/** A text that an earlier call has written, changed or deleted. */
export interface EarlierText extends CalledDocument {
  /** Names the chapter whose title nobody has kept. */
  chapterId?: string
  isDeleted?: boolean
  /**
   * `section` and `refusal` are set for pitches alone, and `before` only for replaced passages.
   */
  passages: { section?: PitchSectionKey; before?: string; after: string; refusal?: MessageKey }[]
}

/**
 * Checks for an own key, so that a tool name such as 'toString' doesn't reach a method every
 * object inherits.
 */
export function writtenTextOf(toolName: string, told: Told): EarlierText | undefined {
  return Object.hasOwn(TEXTS, toolName) ? TEXTS[toolName]!(told) : undefined
}

/**
 * Takes the kind first and the call later. It has to stand above `TEXTS`, which calls it while the
 * module loads.
 */
const novelText =
  (kind: 'project-rules' | 'project-synopsis') =>
  (told: Told): EarlierText => ({
    kind,
    title: undefined,
    passages: passagesOf(told),
  })
/**
 * Without a stored title the order serves as one, so an `orderIndex` of 12 gives '#12'. With
 * neither, the title stays undefined and the id remains to find it by.
 */
const chapter = (told: Told): EarlierText => {
  const { args, result } = told
  const title =
    textOf(result.title) ?? (typeof args.orderIndex === 'number' ? `#${args.orderIndex}` : undefined)
  const chapterId = textOf(args.chapterId) ?? textOf(result.chapterId)
  return { kind: 'chapter', title, chapterId, passages: passagesOf(told) }
}

/** Why a section of a pitch was not written. */
const PITCH_REFUSALS: Partial<Record<string, MessageKey>> = {
  version_conflict: 'ai.assistant.toolFailure.contentChanged',
  brief_consumed: 'ai.pitchBrief.consumedArchiveBanner',
  content_too_long: 'ai.assistant.earlier.tooLong',
  duplicate_section: 'ai.assistant.toolFailure.validation',
}

const TEXTS: Record<string, (told: Told) => EarlierText> = {
  write_chapter_content: chapter,
  edit_chapter_content: chapter,
  update_novel_synopsis: novelText('project-synopsis'),
  update_project_instructions: novelText('project-rules'),
  create_writing_rules: novelText('project-rules'),
  upsert_writing_rules: novelText('project-rules'),
  upsert_project_document(told) {
    // `document` falls back to `kind` if it is undefined. A synopsis, or a word such as 'overview'
    // within that value, makes it the synopsis; everything else counts as rules.
    const { synopsis, kind, document = kind } = told.args
    const isOverview =
      textOf(synopsis) !== undefined || /synopsis|overview|description/.test(String(document))
    return novelText(isOverview ? 'project-synopsis' : 'project-rules')(told)
  },
  upsert_pitch_brief({ args, result }) {
    // Keyed by section, so each write below can find its refusal. A conflict without a code
    // becomes 'undefined', which gets the generic reason.
    const refusals = new Map(recordsOf(result.conflicts).map(({ section, code }) => [section, String(code)]))
    const passages = recordsOf(args.writes).flatMap(({ section: given, content }) => {
      const section = PITCH_BRIEF_SECTION_KEYS.find((key) => key === given)
      // A section that isn't among today's keys is left out entirely.
      if (!section) return []
      const code = refusals.get(section)
      const refusal = code && (PITCH_REFUSALS[code] ?? 'ai.assistant.toolFailure.generic')
      // A refused section keeps its text beside the reason, so what was meant to be written can
      // still be shown.
      return [{ section, after: textOf(content) ?? '', ...(refusal && { refusal }) }]
    })
    return { kind: 'pitch-section', title: undefined, passages }
  },
  create_document: documentOf,
  write_document: documentOf,
  manage_document: documentOf,
  commit_document: documentOf,
  // The tool itself says that the text was deleted, so this overrides what `documentOf` reads from
  // the action and the operation.
  delete_document: (told) => ({ ...documentOf(told), isDeleted: true }),
}

/** By the last part of their address, where nobody has said of which kind they are. */
const KINDS: Record<string, string> = {
  'rules.md': 'project-rules',
  'synopsis.md': 'project-synopsis',
  'body.md': 'chapter',
  'outline.yaml': 'chapter-outline',
  'story.yaml': 'chapter-story',
  'SKILL.md': 'skill',
}

/**
 * What the result says goes before what was asked for. Without a stated kind the file name
 * decides: a path that ends in '/body.md' gives 'chapter', and an unlisted name gives undefined.
 */
function documentOf(told: Told): EarlierText {
  const { args, result } = told
  const locator = isRecord(result.locator) ? result.locator : {}
  const path = [result.targetPath, result.path, args.path, args.draftPath].map(textOf).find(Boolean)
  const kind = [result.kind, locator.kind, args.kind].map(textOf).find(Boolean)
  return {
    kind: kind ?? KINDS[path?.split('/').at(-1) ?? ''],
    title: [result.title, locator.name, args.name].map(textOf).find(Boolean),
    isDeleted: args.action === 'delete' || result.operation === 'delete',
    passages: passagesOf(told),
  }
}

/** A whole text, or the passages that were replaced. */
function passagesOf({ args }: Told): EarlierText['passages'] {
  // A whole text goes before `edits`, which are then not read. An edit without new text has an
  // empty `after`.
  const whole = [args.content, args.synopsis, args.instructions].map(textOf).find(Boolean)
  if (whole) return [{ after: whole }]
  return recordsOf(args.edits).map(({ oldText, newText }) => ({
    before: textOf(oldText),
    after: textOf(newText) ?? '',
  }))
}
