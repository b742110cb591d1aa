import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import { readChapter } from '../../novel/index.ts'
import { fillCopy, assistantRuntimeCopy } from '../../prompts/index.ts'
import type { Connection, NarrativeLanguage } from '../../runtime/index.ts'
import { type HandleScope, observeObject } from '../calls/index.ts'

/** All that the references of one message may take. */
const MAX_LENGTH = 14_000

const KINDS = {
  'zh-CN': { project: '小说', chapter: '章节', asset: '资料', outline: '大纲' },
  'en-US': { project: 'novel', chapter: 'chapter', asset: 'asset', outline: 'outline' },
} as const

/** What the author has selected or pointed at, as it stands behind the words of the message; empty without any. */
export function renderReferences(
  connection: Connection,
  scope: HandleScope,
  references: readonly AiAgentTaskReference[],
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  const objects = references.flatMap((reference) => {
    const object = objectOf(reference)
    if (!object) return []
    const ref = observeObject(connection, scope, object.type, object.id, null)
    return [
      fillCopy(copy.objectReference, { kind: KINDS[language][object.type], name: reference.label, ref }),
    ]
  })
  let room = MAX_LENGTH - objects.join('\n').length
  const selections = references.flatMap((reference) => {
    if (reference.type !== 'selection') return []
    const chapter = readChapter(connection, reference.chapterId)
    const place = { index: chapter?.orderIndex ?? '?', title: chapter?.title ?? reference.label }
    const text = cutText(reference.text, Math.max(0, room))
    room -= text.length
    return text ? [fillCopy(copy.selectionReference, { ...place, text })] : []
  })
  return [...selections, ...objects].join('\n')
}

/** The others belong to tools that find them in the run's own record. */
function objectOf(reference: AiAgentTaskReference) {
  const { type } = reference
  if (type === 'project') return { type, id: reference.projectId }
  if (type === 'chapter') return { type, id: reference.chapterId }
  if (type === 'asset') return { type, id: reference.assetId }
  if (type === 'outline') return { type, id: reference.outlineId }
  return undefined
}
