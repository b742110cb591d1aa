import { earlierTool } from '../../../../shared/assistant/earlier-tools.ts'
import type { ToolArtifactRef } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../../shared/json.ts'
import { draftKeyOf, hasFailed, recordsOf, textOf } from '../../cards/result.ts'

interface Ref extends Pick<ToolArtifactRef, 'id' | 'title' | 'projectId'> {
  kind: ToolArtifactRef['kind'] | 'earlier-change'
}

/** What a call has written that names it only by an address or an id, as earlier versions did. */
export function earlierWrittenRefs(item: ToolItem): Ref[] {
  const result = parsedRecord(item.resultPreview)
  // A missing `success` counts as written; only an explicit false rules the call out.
  const hasWritten = earlierTool(item.toolName)?.hasWritten === true && result.success !== false
  const isDone = item.state === 'completed' && !hasFailed(item) && !draftKeyOf(item)
  if (!isDone || !(hasWritten || result.status === 'committed')) return []
  const details = isRecord(result.details) ? result.details : {}
  // Later spreads win, so an id in the details replaces one in the result, and that one replaces
  // what was asked for.
  const told = { ...parsedRecord(item.argsText), ...result, ...details }
  const title = textOf(told.title) ?? textOf(told.name) ?? ''
  const [root, place] = partsOf(result.path)
  const projectId = textOf(told.projectId) ?? (root === 'projects' ? place : undefined)
  // Gives an empty list instead of undefined, so that `flatMap` drops records without an id.
  const madeRef = (one: Record<string, unknown>): Ref | [] => {
    const [id, name] = [textOf(one.id), textOf(one.name) ?? textOf(one.title) ?? '']
    if (!id) return []
    // Chapters and volumes made this way open as nodes of the outline, whether or not they have a
    // path.
    if (one.kind === 'chapter' || one.kind === 'volume')
      return { kind: 'outline', id, title: name, projectId }
    // Where there is a path, it decides the kind. A relation at `projects/p/relations/r.yaml`
    // matches nothing in `refAt` and is dropped.
    return one.path === undefined
      ? { kind: 'asset', id, title: name, projectId }
      : (refAt(one.path, name) ?? [])
  }
  const written = [refAt(result.path, title) ?? [], recordsOf(details.created).flatMap(madeRef)].flat()
  if (written.length > 0) return written
  // Today's tools name what they have written, and may tell other ids.
  if (!earlierTool(item.toolName)) return []
  const named = IDS.flatMap(([member, kind]) => {
    const id = textOf(told[member])
    return id ? { kind, id, title, projectId } : []
  })
  // A report could bring a template along.
  if (named.length > 0) return item.toolName === 'publish_deconstruction_result' ? named : named.slice(0, 1)
  const made = [result.created, result.assets, result.entities].flatMap(recordsOf).flatMap(madeRef)
  const asked = [told.entities, told.assets, told.volumes, told.outline, told.chapters, told.nodes]
  // Lists in the merged record are enough here, as the result may name no ids. The call's own id
  // then keys the reference.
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

/**
 * The order matters: except for a published report, only the first member found is kept, so a
 * chapter id wins over an asset id.
 */
const IDS = [
  ['chapterId', 'chapter'],
  ['assetId', 'asset'],
  ['skillId', 'skill'],
  ['pitchSessionId', 'brief'],
  ['reportId', 'report'],
  ['templateId', 'template'],
  ['blueprintId', 'template'],
] as const satisfies [string, Ref['kind']][]

function refAt(address: unknown, title: string): Ref | undefined {
  const [root, id, folder, name, file] = partsOf(address)
  if (!id) return undefined
  if (root === 'sessions' && folder === 'pitch') return { kind: 'brief', id, title }
  if (root === 'skills' && folder === 'SKILL.md') return { kind: 'skill', id, title }
  if (root === 'templates' && folder) return { kind: 'template', id, title }
  if (root !== 'projects') return undefined
  const projectId = id
  if (!folder && !name) return { kind: 'project', id, title, projectId }
  if (folder === 'rules.md') return { kind: 'project-rules', id, title, projectId }
  if (folder === 'synopsis.md') return { kind: 'project-synopsis', id, title, projectId }
  // What follows needs all five parts, such as `projects`, `p`, `chapters`, `c`, `body.md`.
  if (!name || !file) return undefined
  if (file === 'body.md') return { kind: 'chapter', id: name, title, projectId }
  if (file === 'outline.yaml') return { kind: 'outline', id: name, title, projectId }
  return folder === 'assets' ? { kind: 'asset', id: name, title, projectId } : undefined
}

const SCHEME = 'app://'

/** Nothing for what is no address, or a damaged one. */
function partsOf(address: unknown): string[] {
  if (typeof address !== 'string' || !address.startsWith(SCHEME)) return []
  try {
    // Decoding comes after splitting, so an encoded slash stays inside its part.
    return address.slice(SCHEME.length).split('/').map(decodeURIComponent)
  } catch {
    // A stray percent sign, as in `100%`, makes `decodeURIComponent` throw, and the whole address
    // is given up.
    return []
  }
}
