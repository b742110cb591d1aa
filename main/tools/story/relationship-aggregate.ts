import { EVENT_INVOLVED_RELATION_TYPE } from '../../../shared/story/index.ts'
import { digestOf, DocumentError, resolveAgentProjectId } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { beforePlace, deriveEventLinkRelationRef, isBefore, placeBehind, placeOf } from '../../novel/index.ts'
import { inBrackets } from '../../prompts/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { findProjectAsset, getWritingFrontierOrder } from '../../story/index.ts'

/** One record of how two assets stand to each other, with the chapter from which it holds. */
export interface RelationChange {
  id: string
  action: 'set' | 'clear'
  relationType: string
  description: string | null
  sourceAssetId: string
  targetAssetId: string
  /** Null: it holds from the beginning. */
  sourceChapterId: string | null
  deletedAt: number | null
  createdAt: number
  /** It holds where the book ends now. Not so what a deleted chapter says, or one behind the last with text. */
  isTold: 0 | 1
}

/** A relationship with its history, as far as the book has been written. */
export interface RelationshipAggregate {
  /** All records, the retracted ones too. */
  rows: RelationChange[]
  visible: RelationChange[]
  /** It says who took part in an event: only the settlement of a chapter changes it. */
  protectedOwner: boolean
  title: string
  /** Nothing of it lies behind the last written chapter, so it can be changed as a whole. */
  complete: boolean
  /** Another one whenever the history reads otherwise; what is written in its chapters changes nothing. */
  revision: string
}

const MAX_CHANGES = 1000

export function readRelationshipAggregate(
  connection: Connection,
  scope: ToolScope,
  projectId: string,
  relationRef: string,
): RelationshipAggregate {
  if (projectId !== resolveAgentProjectId(connection, scope))
    throw new DocumentError('SCOPE_DENIED', 'Document is outside the current session scope.')
  const rows = readChanges(connection, projectId, relationRef)
  const living = rows.filter(({ deletedAt }) => deletedAt === null)
  const visible = living.filter(({ isTold }) => isTold)
  const first = visible.find(({ action }) => action === 'set')
  const last = visible.at(-1)
  if (!first || !last)
    throw new DocumentError('DOCUMENT_NOT_FOUND', 'Relationship is unavailable in this scope.')
  const source = findProjectAsset(connection, projectId, first.sourceAssetId)
  const target = findProjectAsset(connection, projectId, first.targetAssetId)
  if (!source || !target)
    throw new DocumentError('DOCUMENT_NOT_FOUND', 'Relationship endpoints are unavailable.')

  const linkRef = deriveEventLinkRelationRef(
    projectId,
    first.sourceAssetId,
    first.targetAssetId,
    EVENT_INVOLVED_RELATION_TYPE,
  )
  const isLink = rows.some(({ relationType }) => relationType === EVENT_INVOLVED_RELATION_TYPE)
  const protectedOwner = source.type === 'event' && (isLink || relationRef === linkRef)
  const complete = visible.length === living.length
  const shown = visible.map(({ id, action, relationType, description, sourceChapterId }) => {
    return [id, action, relationType, description, sourceChapterId]
  })
  const ended = scope.language === 'zh-CN' ? '已结束' : 'ended'
  const end = last.action === 'clear' ? inBrackets(scope.language, ended) : ''
  return {
    rows,
    visible,
    protectedOwner,
    title: `${source.name} → ${target.name} · ${last.relationType}${end}`,
    complete,
    revision: digestOf([
      projectId,
      relationRef,
      [first.sourceAssetId, first.targetAssetId],
      protectedOwner,
      complete,
      shown,
    ]),
  }
}

/** Timeless ones first, then in the order of the book. */
function readChanges(connection: Connection, projectId: string, relationRef: string): RelationChange[] {
  const frontier = getWritingFrontierOrder(connection, projectId)
  const rows = connection
    .prepare(
      `SELECT r.id, r.action, r.relation_type AS relationType, r.description, r.source_asset_id AS sourceAssetId,
         r.target_asset_id AS targetAssetId, r.source_chapter_id AS sourceChapterId, r.deleted_at AS deletedAt,
         r.created_at AS createdAt,
         r.source_chapter_id IS NULL OR coalesce(${isBefore('c')}, 0) AS isTold
       FROM asset_relation_changes r
       LEFT JOIN chapters c ON c.id = r.source_chapter_id AND c.project_id = r.project_id AND c.deleted_at IS NULL
       WHERE r.project_id = @projectId AND r.relation_ref = @relationRef
       ORDER BY r.source_chapter_id IS NOT NULL, ${placeOf('c')}, r.created_at, r.id LIMIT ${MAX_CHANGES + 1}`,
    )
    .all({ projectId, relationRef, ...beforePlace(placeBehind(frontier)) }) as RelationChange[]
  if (rows.length > MAX_CHANGES)
    throw new DocumentError(
      'DOCUMENT_LIMIT',
      'This relationship history exceeds the editable document limit.',
    )
  return rows
}
