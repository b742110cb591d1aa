import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { getActivePlanSet, readRunTurnContext } from '../../assistant/record/index.ts'
import { placeOf } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  collectAssetAliases,
  comparableName,
  resolveFrontierChapter,
  selectInProject,
} from '../../story/index.ts'

/** A helper records and writes the one chapter that it was sent out for. */
export function assertOwnChapter(
  connection: Connection,
  { role, sessionId }: ToolScope,
  chapterId: string,
): void {
  if (role !== 'chapter_helper') return
  if (getActivePlanSet(connection, sessionId)?.chapters.some((planned) => planned.chapterId === chapterId))
    return
  throw new DocumentError(
    'OUT_OF_PLAN',
    'You record only the chapter of your plan: read_plan shows it. Leave others to the assistant that has sent you out.',
  )
}

interface Candidate {
  kind: 'chapter' | 'asset'
  /** Characters, places and all other assets are sorts of their own. */
  sort: string
  id: string
  name: string
  /** How the author tells it from others of that name. */
  label: string
}

const LISTED = 8

/**
 * Refuses to write to something whose name others of its sort share, unless its author has pointed at it: in the message that
 * the run answers, or by confirming a plan that names the chapter. An id that was chosen counts, whatever it is called since.
 */
export function assertEntityWriteTarget(
  connection: Connection,
  scope: ToolScope,
  projectId: string,
  target: Pick<Candidate, 'kind' | 'id'>,
): void {
  if (isChosen(connection, scope, projectId, target)) return
  const isChinese = scope.language === 'zh-CN'
  const all = listCandidates(connection, projectId, isChinese)
  const own = all.find(({ kind, id }) => kind === target.kind && id === target.id)
  const alike = all
    .filter(({ sort, names }) => sort === own?.sort && names.includes(own.names[0]!))
    .map(({ label }) => label)
  if (alike.length < 2) return
  const others = alike.length - LISTED
  const listed = alike.slice(0, LISTED).join(isChinese ? '；' : '; ')
  throw new DocumentError(
    'AUTHOR_SELECTION_REQUIRED',
    isChinese
      ? `同名对象需要作者在新消息中通过 @ 选择：${listed}${others > 0 ? `；另有 ${others} 个候选` : ''}。`
      : `Several are called that. Ask the author to choose one with "@" in a new message: ${listed}${others > 0 ? `; and ${others} more` : ''}.`,
  )
}

function isChosen(
  connection: Connection,
  { sessionId, runId }: ToolScope,
  projectId: string,
  { kind, id }: Pick<Candidate, 'kind' | 'id'>,
): boolean {
  const plan = getActivePlanSet(connection, sessionId)
  if (kind === 'chapter' && plan?.chapters.some(({ chapterId }) => chapterId === id)) return true
  const references = (runId && readRunTurnContext(connection, runId)?.references) || []
  return references.some((reference) => {
    if (reference.type === 'asset') return kind === 'asset' && reference.assetId === id
    if (kind !== 'chapter') return false
    if (reference.type === 'chapter' || reference.type === 'selection') return reference.chapterId === id
    return (
      reference.type === 'latest_written_chapter' && resolveFrontierChapter(connection, projectId)?.id === id
    )
  })
}

/** Chapters in their order, then assets; the first name of each is its own, the others are those it is also called by. */
function listCandidates(
  connection: Connection,
  projectId: string,
  isChinese: boolean,
): (Candidate & { names: string[] })[] {
  const chapters = connection
    .prepare(
      `SELECT id, title AS name, order_index AS number FROM chapters
       WHERE project_id = ? AND deleted_at IS NULL ORDER BY ${placeOf('chapters')}`,
    )
    .all(projectId) as { id: string; name: string; number: number }[]
  const assets = connection
    .prepare(
      `${selectInProject('id, name, type, project_id AS owner, metadata_json AS metadata')} ORDER BY name, id`,
    )
    .all({ projectId }) as Record<'id' | 'name' | 'type' | 'owner' | 'metadata', string | null>[]
  return [
    ...chapters.map(({ id, name, number }) => ({
      kind: 'chapter' as const,
      sort: 'chapter',
      id,
      name,
      names: [comparableName(name)],
      label: isChinese
        ? `第 ${number} 章《${name}》 · 当前作品`
        : `chapter ${number}, "${name}", of this novel`,
    })),
    ...assets.map(({ id, name, type, owner, metadata }) => ({
      kind: 'asset' as const,
      sort: type!,
      id: id!,
      name: name!,
      names: [name!, ...collectAssetAliases(metadata)].map(comparableName),
      label: isChinese
        ? `${type}资产「${name}」 · ${owner === null ? '全局' : '当前作品'}`
        : `${type} "${name}" of ${owner === null ? 'all novels' : 'this novel'}`,
    })),
  ]
}
