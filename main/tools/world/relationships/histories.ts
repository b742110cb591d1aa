/*
 * Collects the relationship histories of one asset as far as the book is written, and gives out
 * the handles with which they can later be corrected or retracted. A query finds the relations
 * that touch the asset, then each is read as an aggregate and shortened to fit one budget of
 * changes that all relations share.
 */
import { DocumentError, observeObject } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { beforePlace, isBefore, placeBehind } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { getWritingFrontierOrder } from '../../../story/index.ts'
import { readRelationshipAggregate, type RelationshipAggregate } from '../../story/relationship-aggregate.ts'

const MAX_HISTORY_RELATIONS = 20
const MAX_HISTORY_CHANGES = 50

/** Only a history that is known to its end, and that no settlement keeps, can be corrected. */
const correctableRevision = ({ complete, protectedOwner, revision }: RelationshipAggregate) =>
  complete && !protectedOwner ? revision : null

/**
 * How an asset has stood to others up to where the book ends, chapter by chapter. What is shown can be corrected by its
 * handle; of many changes the latest are shown.
 */
export function readHistories(connection: Connection, scope: ToolScope, projectId: string, assetId: string) {
  const frontier = getWritingFrontierOrder(connection, projectId)
  // One row more than the maximum is fetched to detect truncation: 21 refs mean that 20 are read
  // and the flag is set, while exactly 20 leave it unset. The left join keeps changes without a
  // chapter.
  const refs = connection
    .prepare(
      `SELECT DISTINCT relation_ref FROM asset_relation_changes changes
       LEFT JOIN chapters ON chapters.id = source_chapter_id AND chapters.deleted_at IS NULL
       WHERE changes.project_id = @projectId AND changes.deleted_at IS NULL
         AND (source_asset_id = @assetId OR target_asset_id = @assetId)
         AND (source_chapter_id IS NULL OR ${isBefore('chapters')})
       ORDER BY relation_ref LIMIT ${MAX_HISTORY_RELATIONS + 1}`,
    )
    .pluck()
    .all({ projectId, assetId, ...beforePlace(placeBehind(frontier)) }) as string[]
  const chapterOf = connection.prepare('SELECT title, order_index AS number FROM chapters WHERE id = ?')
  const nameOf = connection.prepare('SELECT name FROM assets WHERE id = ?').pluck()
  // Used up in the order of the refs. With two relations of 30 changes, the first shows 30, the
  // second its latest 20, and a third none, marked as truncated.
  let room = MAX_HISTORY_CHANGES
  const relationshipHistory = refs.slice(0, MAX_HISTORY_RELATIONS).flatMap((relationRef) => {
    const aggregate = aggregateOf(connection, scope, projectId, relationRef)
    if (!aggregate) return []
    const revision = correctableRevision(aggregate)
    // Yields false when the history can't be corrected, and spreading false adds no ref. Relation
    // and change handles both carry the revision of the whole history.
    const handle = (kind: string, id: string) =>
      revision !== null && { ref: observeObject(connection, scope, kind, id, revision) }
    // The guard is needed because slice(-0) would return every change instead of none.
    const shown = room > 0 ? aggregate.visible.slice(-room) : []
    room -= shown.length
    const [first] = aggregate.visible
    return {
      ...handle('relationship-history', relationRef),
      sourceName: nameOf.get(first!.sourceAssetId) as string,
      targetName: nameOf.get(first!.targetAssetId) as string,
      changes: shown.map(({ id, action, relationType, description, sourceChapterId }) => ({
        ...(action === 'set' && handle('relationship-change', id)),
        action,
        chapter: sourceChapterId === null ? null : chapterOf.get(sourceChapterId),
        relationType,
        description: description ?? '',
      })),
      changesTruncated: shown.length < aggregate.visible.length,
    }
  })
  return { relationshipHistory, relationshipHistoryTruncated: refs.length > MAX_HISTORY_RELATIONS }
}

/**
 * Only a missing document is turned into undefined, which leaves that relation out of the list.
 * Other errors go on to the caller.
 */
function aggregateOf(connection: Connection, scope: ToolScope, projectId: string, relationRef: string) {
  try {
    return readRelationshipAggregate(connection, scope, projectId, relationRef)
  } catch (error) {
    if (error instanceof DocumentError && error.code === 'DOCUMENT_NOT_FOUND') return undefined
    throw error
  }
}
