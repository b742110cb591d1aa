import type { AiAgentTaskReference, ComposerSegment } from '../../../shared/assistant/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import { listOutlineNodes, readChapter } from '../../novel/index.ts'
import { fillCopy, assistantRuntimeCopy } from '../../prompts/index.ts'
import type { Connection, NarrativeLanguage } from '../../runtime/index.ts'
import { findProjectAsset, getAsset, resolveFrontierChapter } from '../../story/index.ts'
import { getTemplate } from '../../templates/index.ts'
import { type HandleScope, mentionObject } from '../calls/index.ts'
import { assistantPorts } from '../ports.ts'
import { novelOfSession } from '../record/index.ts'
import { buildReferencedProjectContext } from './novel-context.ts'

/** All that the references of one message may take. */
const MAX_LENGTH = 14_000

const KINDS = {
  'zh-CN': { project: '小说', chapter: '章节', asset: '资料', volume: '分卷' },
  'en-US': { project: 'novel', chapter: 'chapter', asset: 'asset', volume: 'volume' },
} as const

/** Something that the author means, by the name that it bears now. */
interface Referent {
  type: keyof (typeof KINDS)['en-US']
  id: string
  name: string
  /** What no tool of this conversation could read. */
  text?: string
}

/**
 * A page sends the latest chapter along with every message that points at nothing, so that it may be written to although
 * others share its name. Whoever asks for the next chapter doesn't mean it.
 */
export const pointedAt = (
  references: readonly AiAgentTaskReference[],
  segments: readonly ComposerSegment[] = [],
): AiAgentTaskReference[] =>
  references.filter(
    ({ type }) =>
      type !== 'latest_written_chapter' ||
      segments.some((segment) => segment.kind === 'tag' && segment.ref.type === type),
  )

/**
 * What the author has selected or pointed at, as it stands behind the words of the message; empty without any. What the
 * model can read itself is only named.
 */
export function renderReferences(
  connection: Connection,
  scope: HandleScope,
  references: readonly AiAgentTaskReference[],
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  const referents = new Map<string, Referent>()
  for (const reference of references) {
    const referent = referentOf(connection, scope, reference, language)
    if (referent) referents.set(`${referent.type} ${referent.id}`, referent)
  }
  const named = [...referents.values()].map(({ type, id, name }) => {
    const ref = mentionObject(connection, scope, type, id)
    return fillCopy(copy.objectReference, { kind: KINDS[language][type], name, ref })
  })

  let room = MAX_LENGTH - named.join('\n').length
  const fitting = (text: string) => {
    const shown = cutText(text, Math.max(0, room))
    room -= shown.length
    return shown
  }
  const selections = references.flatMap((reference) => {
    if (reference.type !== 'selection') return []
    const chapter = readChapter(connection, reference.chapterId)
    const place = { index: chapter?.orderIndex ?? '?', title: chapter?.title ?? reference.label }
    const text = fitting(reference.text)
    return text ? [fillCopy(copy.selectionReference, { ...place, text })] : []
  })
  const texts = [...referents.values()].flatMap(({ type, name, text: whole = '' }) => {
    const text = fitting(whole)
    return text ? [fillCopy(copy.referencedText, { kind: KINDS[language][type], name, text })] : []
  })
  const research = references.flatMap(
    (reference) => assistantPorts.describeResearch(connection, reference, language) || [],
  )
  const templates = references.flatMap((reference) => {
    if (reference.type !== 'template') return []
    const template = getTemplate(connection, reference.templateId)
    if (!template) return [fillCopy(copy.goneTemplate, { name: reference.label })]
    const { title: name, sections, structure } = template
    const text = JSON.stringify({ sections, structure })
    // A part of it would be no template.
    if (text.length > room) return [fillCopy(copy.longTemplate, { name })]
    return [fillCopy(copy.templateReference, { name, text: fitting(text) })]
  })
  return [...selections, ...named, ...texts, ...research, ...templates].join('\n')
}

/** The others belong to tools that find them in the run's own record. */
function referentOf(
  connection: Connection,
  scope: HandleScope,
  reference: AiAgentTaskReference,
  language: NarrativeLanguage,
): Referent | undefined {
  const { type, label } = reference
  switch (type) {
    case 'project':
    case 'reference_project': {
      const { projectId: id } = reference
      const isReadable = id === novelOfSession(connection, scope)
      const text = isReadable ? '' : buildReferencedProjectContext(connection, id, language)
      return { type: 'project', id, name: label, text }
    }
    case 'chapter': {
      const { chapterId: id } = reference
      return { type, id, name: readChapter(connection, id)?.title || label }
    }
    case 'latest_written_chapter': {
      const id = resolveFrontierChapter(connection, reference.projectId)?.id
      return id ? { type: 'chapter', id, name: readChapter(connection, id)?.title || label } : undefined
    }
    case 'asset': {
      const { assetId: id } = reference
      const novelId = novelOfSession(connection, scope)
      const own = novelId && findProjectAsset(connection, novelId, id)
      if (own) return { type, id, name: own.name }
      const asset = getAsset(connection, id)
      const text = [asset?.coreSetting, asset?.supplementarySettings].filter(Boolean).join('\n')
      return { type, id, name: asset?.name ?? label, text }
    }
    case 'outline': {
      const { projectId, outlineId: id } = reference
      const volume = listOutlineNodes(connection, projectId).find((node) => node.id === id)
      return { type: 'volume', id, name: volume?.title ?? label }
    }
    case 'selection':
    case 'research_source':
    case 'research_report':
    case 'template':
    case 'deconstruction':
      return undefined
  }
}
