import { earlierTool } from '../../../../shared/assistant/earlier-tools.ts'
import type { ToolArtifactRef } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../../shared/json.ts'
import { hasFailed, recordsOf, textOf } from '../../cards/result.ts'

interface Ref extends Pick<ToolArtifactRef, 'id' | 'title' | 'projectId'> {
  kind: ToolArtifactRef['kind'] | 'earlier-change'
}

/** What a call has written that names it only by an address or an id, as earlier versions did. */
export function earlierWrittenRefs(item: ToolItem): Ref[] {
  const result = parsedRecord(item.resultPreview)
  const hasWritten = earlierTool(item.toolName)?.hasWritten === true && result.success !== false
  if (item.state !== 'completed' || hasFailed(item) || !(hasWritten || result.status === 'committed'))
    return []
  const details = isRecord(result.details) ? result.details : {}
  const told = { ...parsedRecord(item.argsText), ...result, ...details }
  const title = textOf(told.title) ?? textOf(told.name) ?? ''
  const byAddress = refAt(textOf(result.path), title)
  if (byAddress) return [byAddress]
  // Today's tools name what they have written, and may tell other ids.
  if (!earlierTool(item.toolName)) return []
  const named = IDS.flatMap(([member, kind]) => {
    const id = textOf(told[member])
    return id ? { kind, id, title, projectId: textOf(told.projectId) } : []
  })
  if (named.length > 0) return named.slice(0, 1)
  const made = [result.created, result.assets, result.entities].flatMap(recordsOf).flatMap((one) => {
    const id = textOf(one.id)
    const kind = one.kind === 'chapter' || one.kind === 'volume' ? ('outline' as const) : ('asset' as const)
    return id ? { kind, id, title: textOf(one.name) ?? '', projectId: textOf(told.projectId) } : []
  })
  const asked = [told.entities, told.assets, told.volumes, told.outline, told.chapters, told.nodes]
  const isWhole = MAKERS.includes(item.toolName) && asked.some((list) => recordsOf(list).length > 0)
  if (made.length > 0 || !isWhole) return made
  return [{ kind: 'earlier-change', id: item.id, title: '' }]
}

/** These made many things at once, and some named none of them in their result. */
const MAKERS = [
  'create_world_and_entities',
  'create_assets',
  'create_initial_outline',
  'create_chapters',
  'create_outline_nodes',
]

const IDS = [
  ['chapterId', 'chapter'],
  ['assetId', 'asset'],
  ['skillId', 'skill'],
  ['pitchSessionId', 'brief'],
  ['reportId', 'report'],
  ['templateId', 'template'],
  ['blueprintId', 'template'],
] as const satisfies [string, Ref['kind']][]

const ADDRESS =
  /^app:\/\/(?:projects\/([^/]+)\/)?(?:(chapters|volumes|assets|skills|templates)\/([^/]+)\/)?([\w.-]+)$/
const PITCH = /^app:\/\/sessions\/([^/]+)\/pitch\//

function refAt(address: string | undefined, title: string): Ref | undefined {
  const [, pitch] = PITCH.exec(address ?? '') ?? []
  if (pitch) return { kind: 'brief', id: decodeURIComponent(pitch), title }
  const [, project, folder, name, file] = ADDRESS.exec(address ?? '') ?? []
  const [projectId, id] = [project, name].map((part) => part && decodeURIComponent(part))
  if (file === 'SKILL.md' && id) return { kind: 'skill', id, title }
  if (folder === 'templates' && id) return { kind: 'template', id, title }
  if (!projectId) return undefined
  if (file === 'rules.md') return { kind: 'project-rules', id: projectId, title, projectId }
  if (file === 'synopsis.md') return { kind: 'project-synopsis', id: projectId, title, projectId }
  if (!id) return undefined
  if (file === 'body.md') return { kind: 'chapter', id, title, projectId }
  if (file === 'outline.yaml') return { kind: 'outline', id, title, projectId }
  return folder === 'assets' ? { kind: 'asset', id, title, projectId } : undefined
}
