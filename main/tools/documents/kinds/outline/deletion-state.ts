/*
 * Works out what goes with the deletion of a chapter or a volume, and refuses when it can't go
 * whole. The path leads to the chapters, and their recovery graphs are tested for references from
 * outside and for size. Then the plans, hosted units and proposals that touch those chapters are
 * collected. The result holds a summary to show and one digest over the underlying rows, by which
 * a later call can tell that something has changed.
 */
import { digestOf, DocumentError } from '../../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../../assistant/index.ts'
import { captureRecoveryGraph, getBodyRevision, placeOf } from '../../../../novel/index.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { assertExternalReferences } from './external-references.ts'
import { type OutlineKind, outlinePath, outlineTarget, readVolumeRow } from './outline-documents.ts'

/** More would hold up everybody who writes. Nothing is ever deleted in part. */
const MAX_CHAPTERS = 100
/**
 * 64 MiB, or 67,108,864 bytes, for the bodies of all the chapters together, not for each.
 */
const MAX_BODY_BYTES = 64 * 2 ** 20
const MAX_RECORD_BYTES = 16 * 2 ** 20

/**
 * The open record type keeps the other columns that `readChapters` selects. They are not shown,
 * but they count in the revision.
 */
interface DeletedChapter extends Record<string, unknown> {
  id: string
  title: string
  body_revision: number
}

/** What goes with a chapter or a volume. Whoever approves a deletion approves its `revision`. */
export interface DeletionState {
  projectId: string
  /**
   * Null means that a single chapter is deleted; the deletion code tells the two cases apart by
   * this.
   */
  volumeId: string | null
  chapters: DeletedChapter[]
  impact: DeletionImpact
  /**
   * Digests whole rows where the impact shows only ids and names, so a change in an unshown column
   * also makes an approval stale. Plans count by id and content alone: a new session title leaves
   * the revision as it was.
   */
  revision: string
}

interface DeletionImpact {
  target: { path: string; kind: OutlineKind; title: string }
  chapterCount: number
  chapters: {
    id: string
    title: string
    path: string
    bodyRevision: number
    includesBody: true
    /** How many records of the story go with it, by table. */
    ownedRecords: Record<string, number>
  }[]
  affectedPlanSessions: string[]
  hostedUnits: string[]
  proposals: string[]
  recovery: string
  /** The same for the author, who knows no ids. */
  names: { plansOf: string[]; proposals: string[] }
}

export function deletionState(connection: Connection, scope: ToolScope, path: string): DeletionState {
  const { projectId, kind, id } = outlineTarget(connection, scope, path)
  const volume = kind === 'volume-outline' ? readVolumeRow(connection, projectId, id) : null
  if (volume) assertNoNestedVolumes(connection, id)
  // For a chapter the search is by its own id and finds one row or none. A volume may rightly have
  // no chapters, so only a missing chapter is an error.
  const chapters = readChapters(connection, projectId, volume ? 'volume_id' : 'id', id)
  if (!volume && chapters.length === 0)
    throw new DocumentError('DOCUMENT_NOT_FOUND', 'Chapter is unavailable.')

  // In the same order as `chapters`: the impact below pairs `graphs[index]` with the chapter at
  // that index.
  const graphs = chapters.map((chapter) => captureRecoveryGraph(connection, chapter.id))
  const chapterIds = chapters.map((chapter) => chapter.id)
  const events = graphs.flatMap(({ assets }) => assets.map((asset) => asset.id as string))
  // This check and the next one throw, so a deletion that can't go through never gets a revision
  // to approve.
  assertExternalReferences(connection, projectId, chapterIds, events)
  assertRecoverable(connection, chapterIds, graphs)

  const plans = readAffectedPlans(connection, projectId, chapterIds)
  // One JSON text holds all the ids, so each query needs a single placeholder. For an empty volume
  // it is [], which matches no rows.
  const within = JSON.stringify(chapterIds)
  const hostedUnits = connection
    .prepare(
      'SELECT * FROM hosted_batch_units WHERE chapter_id IN (SELECT value FROM json_each(?)) ORDER BY id',
    )
    .all(within) as { id: string }[]
  const proposals = connection
    .prepare(
      `SELECT * FROM plotline_proposals
       WHERE deleted_at IS NULL AND source_chapter_id IN (SELECT value FROM json_each(?)) ORDER BY id`,
    )
    .all(within) as { id: string; suggested_name: string }[]
  // Without a volume there is a first chapter, since the check above has thrown otherwise.
  const title = volume?.title ?? chapters[0]!.title
  return {
    projectId,
    volumeId: volume?.id ?? null,
    chapters,
    impact: {
      target: { path, kind, title },
      chapterCount: chapters.length,
      chapters: chapters.map((chapter, index) => ({
        id: chapter.id,
        title: chapter.title,
        path: outlinePath(projectId, 'chapter-outline', chapter.id),
        bodyRevision: chapter.body_revision,
        includesBody: true,
        ownedRecords: Object.fromEntries(
          Object.entries(graphs[index]!).map(([table, rows]) => [table, rows.length]),
        ),
      })),
      affectedPlanSessions: plans.map((plan) => plan.id),
      hostedUnits: hostedUnits.map((unit) => unit.id),
      proposals: proposals.map((proposal) => proposal.id),
      recovery: 'Local recovery copies retained for 30 days; cloud deletion is queued, not yet confirmed.',
      names: {
        plansOf: plans.map((plan) => plan.title),
        proposals: proposals.map((proposal) => proposal.suggested_name),
      },
    },
    revision: digestOf([
      volume,
      chapters,
      graphs,
      plans.map(({ id: sessionId, plan }) => [sessionId, plan]),
      hostedUnits,
      proposals,
    ]),
  }
}

function assertNoNestedVolumes(connection: Connection, volumeId: string): void {
  if (
    connection.prepare('SELECT 1 FROM outline_nodes WHERE parent_id = ? AND deleted_at IS NULL').get(volumeId)
  )
    throw new DocumentError(
      'DEPENDENCY_CONFLICT',
      'This volume owns nested volumes. Resolve their ownership in the outline editor before deleting it.',
    )
}

/** The column `body_revision` lags behind in long chapters: what was written since would go unseen. */
function readChapters(
  connection: Connection,
  projectId: string,
  column: 'id' | 'volume_id',
  id: string,
): DeletedChapter[] {
  // Asks for 101 rows at most: the 101st proves that there are too many, without reading the rest.
  // `column` goes straight into the SQL, which its type limits to two fixed names.
  const chapters = connection
    .prepare(
      `SELECT id, title, volume_id, outline_summary, estimated_word_count, author_note, pov_type, pov_asset_id,
         order_index, version
       FROM chapters WHERE project_id = ? AND ${column} = ? AND deleted_at IS NULL
       ORDER BY ${placeOf('chapters')} LIMIT ${MAX_CHAPTERS + 1}`,
    )
    .all(projectId, id) as Omit<DeletedChapter, 'body_revision'>[] as DeletedChapter[]
  if (chapters.length > MAX_CHAPTERS)
    throw new DocumentError(
      'DELETE_LIMIT',
      `A single deletion supports at most ${MAX_CHAPTERS} chapters. No chapter has been deleted.`,
    )
  // The query does not select `body_revision`, although the cast above claims it; it is filled in
  // here from `getBodyRevision`.
  return chapters.map((chapter) => ({ ...chapter, body_revision: getBodyRevision(connection, chapter.id) }))
}

function assertRecoverable(connection: Connection, chapterIds: readonly string[], graphs: unknown): void {
  // Adds the journal of updates to the stored state of each chapter. With 40 MiB of state and 30
  // MiB of journal the sum is 70 MiB, which is over the limit, though neither part is.
  const bodyBytes = connection
    .prepare(
      `SELECT coalesce(sum(coalesce(length(yjs_state), 0) + coalesce(
         (SELECT sum(length(update_blob)) FROM chapter_yjs_journal j WHERE j.chapter_id = chapters.id), 0)), 0)
       FROM chapters WHERE id IN (SELECT value FROM json_each(?))`,
    )
    .pluck()
    .get(JSON.stringify(chapterIds)) as number
  // Exactly at a limit still passes. The records are measured as UTF-8 bytes of their JSON, so a
  // Chinese character counts as three, not one.
  if (bodyBytes > MAX_BODY_BYTES || Buffer.byteLength(JSON.stringify(graphs)) > MAX_RECORD_BYTES)
    throw new DocumentError(
      'DELETE_LIMIT',
      'The recoverable chapter package exceeds the bounded deletion size. Nothing was deleted.',
    )
}

interface AffectedPlan {
  id: string
  title: string
  plan: string
}

/** A plan that can't be read may well be one of them. */
function readAffectedPlans(
  connection: Connection,
  projectId: string,
  chapterIds: readonly string[],
): AffectedPlan[] {
  const plans = connection
    .prepare(
      `SELECT id, title, active_plan_json AS plan FROM ai_assistant_sessions
       WHERE project_id = ? AND active_plan_json IS NOT NULL ORDER BY id`,
    )
    .all(projectId) as AffectedPlan[]
  return plans.filter(({ plan }) => {
    try {
      // A plan that is the JSON text null fails here too, since it can't be taken apart, and so it
      // counts as affected. A plan {} is readable, names no chapters and is left out.
      const { chapters } = JSON.parse(plan) as { chapters?: unknown }
      return (
        Array.isArray(chapters) &&
        chapters.some((entry: { chapterId?: string } | null) => chapterIds.includes(entry?.chapterId ?? ''))
      )
    } catch {
      return true
    }
  })
}
