/*
 * Keeps the history of how assets of a novel relate, as rows of `asset_relation_changes`, and
 * brings the relation projection in line after a write. Recording, revising and retracting follow
 * one path: check the input, write to the ledger, then rebuild the projection for the one ref
 * touched, so the rebuild has to come last. Checks on a ref go back to the ledger rows, where the
 * latest `set` in story order tells what the relation is. A `clear` borrows its ends and type from
 * that row.
 */
import type { RelationChange } from '../../../shared/story/index.ts'
import { refusal } from '../../ipc/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { tombstoneEntity } from '../../sync/outbox/index.ts'
import {
  inStoryOrder,
  readChapterPlaces,
  relationChangeId,
  requireStoredNovel,
  requireSourceChapter,
} from '../facts/index.ts'
import { optionalText } from '../given-text.ts'
import { findProjectAsset } from '../membership.ts'
import { reviseRow, saveRow } from '../synced-row.ts'
import { COLUMNS, rebuildRelationProjection } from './relation-reads.ts'

// A relation keeps its ref and its two ends for life; its type, its description and whether it holds change from
// chapter to chapter.

type RecordRelationChange =
  | {
      action: 'set'
      /** Absent for a new relation. */
      relationRef?: string | null
      /** The ref was derived from what it joins, so a first record under it makes the relation. */
      derivedRef?: boolean
      sourceAssetId: string
      targetAssetId: string
      relationType: string
      description?: string | null
      sourceChapterId?: string | null
    }
  | { action: 'clear'; relationRef: string; sourceChapterId?: string | null }

/**
 * What a row repeats about its relation. A `clear` fills these too, from the latest `set`, so a
 * row can be read without looking for another one.
 */
interface RelationEnds {
  sourceAssetId: string
  targetAssetId: string
  relationType: string
}

export function recordRelationChange(
  connection: Connection,
  givenProjectId: string,
  input: RecordRelationChange,
  env: Env = systemEnv,
): RelationChange {
  const projectId = requireStoredNovel(connection, givenProjectId)
  // Both branches come to the same shape, so one save serves them. For a clear, `ends` is the
  // whole latest `set` row, of which the save takes three fields; its description is stored as
  // null and not copied.
  const { relationRef, ends, description } =
    input.action === 'set'
      ? checkSet(connection, projectId, input, env)
      : { ...findCleared(connection, projectId, input.relationRef), description: null }
  const sourceChapterId = requireSourceChapter(connection, projectId, input.sourceChapterId)
  // Built from the same project, ref and chapter that are saved as the row's identity below; the
  // two must stay in step.
  const id = relationChangeId(connection, projectId, relationRef, sourceChapterId)
  saveRow(
    connection,
    'asset_relation_changes',
    id,
    {
      identity: { project_id: projectId, relation_ref: relationRef, source_chapter_id: sourceChapterId },
      values: {
        source_asset_id: ends.sourceAssetId,
        target_asset_id: ends.targetAssetId,
        relation_type: ends.relationType,
        action: input.action,
        description,
      },
    },
    env,
  )
  rebuildRelationProjection(connection, projectId, [relationRef], env)
  // Cannot be null in the normal course: this reads back the id that was saved a moment ago.
  return findChange(connection, projectId, id)!
}

function checkSet(
  connection: Connection,
  projectId: string,
  input: RecordRelationChange & { action: 'set' },
  env: Env,
) {
  const ends: RelationEnds = {
    sourceAssetId: requireText(input.sourceAssetId, 'Source asset id is required.'),
    targetAssetId: requireText(input.targetAssetId, 'Target asset id is required.'),
    relationType: requireText(input.relationType, 'Relation type is required.'),
  }
  if (ends.sourceAssetId === ends.targetAssetId) {
    throw refusal('related_to_itself', 'Source and target assets must be different.')
  }
  // Source first, then target, so the refusal names the source when both are absent.
  for (const assetId of [ends.sourceAssetId, ends.targetAssetId]) {
    if (!findProjectAsset(connection, projectId, assetId)) {
      throw refusal('gone', `Relation assets must belong to the project: ${assetId}`)
    }
  }
  // A ref of blanks counts as none: '  ' trims to '', skips the checks below and ends up with a
  // fresh uuid.
  const givenRef = input.relationRef?.trim()
  if (givenRef) {
    // A relation that a later record has cleared is still found here, so it can be set again under
    // its old ref.
    const latest = findLatestSet(connection, projectId, givenRef)
    if (!latest && !input.derivedRef) throw refusal('gone', `Unknown relation ref: ${givenRef}`)
    // Direction counts, type does not: with A to B stored, B to A under the same ref throws, while
    // A to B with another type is a normal change.
    if (
      latest &&
      (latest.sourceAssetId !== ends.sourceAssetId || latest.targetAssetId !== ends.targetAssetId)
    ) {
      throw new Error('A relation ref cannot change endpoints; clear the old relation and set a new one.')
    }
  }
  return { relationRef: givenRef || env.uuid(), ends, description: optionalText(input.description) }
}

/**
 * Clearing needs a `set` somewhere in the story, since that row supplies the ends; without one the
 * ref is refused as unknown.
 */
function findCleared(connection: Connection, projectId: string, givenRef: string) {
  const relationRef = requireText(givenRef, 'Relation ref is required.')
  return { relationRef, ends: requireLatestSet(connection, projectId, relationRef) }
}

/** An absent field keeps what is stored; a blank description clears it. */
interface RelationPatch {
  relationType?: string
  description?: string | null
}

/** Corrects a record where it stands. */
export function reviseRelationChange(
  connection: Connection,
  givenProjectId: string,
  givenChangeId: string,
  patch: RelationPatch,
  env: Env = systemEnv,
): RelationChange {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const id = requireText(givenChangeId, 'Change id is required.')
  const stored = findChange(connection, projectId, id)
  if (!stored) throw refusal('gone', `Relation change does not exist: ${id}`)
  // A clear holds a null description and a type copied from elsewhere, so it has nothing of its
  // own to correct.
  if (stored.action === 'clear') {
    throw new Error('Only set changes carry revisable values; retract the clear instead.')
  }
  // These defaults step in for undefined alone. `{}` keeps the stored description, but `{
  // description: null }` stays null and goes on to be saved.
  const { relationType = stored.relationType, description = stored.description } = patch
  reviseRow(
    connection,
    'asset_relation_changes',
    id,
    {
      relation_type: requireText(relationType, 'Relation type is required.'),
      description: optionalText(description),
    },
    env,
  )
  // The patch cannot touch the ref, so the one read before the revision still names the right
  // relation.
  rebuildRelationProjection(connection, projectId, [stored.relationRef], env)
  return findChange(connection, projectId, id)!
}

/** Corrects the record that gave a relation its latest type and description. */
export function reviseRelationByRef(
  connection: Connection,
  projectId: string,
  relationRef: string,
  patch: RelationPatch,
  env: Env = systemEnv,
): RelationChange {
  // Turns the ref into a row id and leaves the value checks and the rebuild to
  // `reviseRelationChange`. An ended relation can be corrected as well, because its last `set` is
  // still found.
  const latest = requireLatestSet(connection, projectId.trim(), relationRef.trim())
  return reviseRelationChange(connection, projectId, latest.id, patch, env)
}

/** Takes a relation back with its whole history, as if it had never been. */
export function retractRelationRef(
  connection: Connection,
  givenProjectId: string,
  givenRef: string,
  env: Env = systemEnv,
): void {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const relationRef = requireText(givenRef, 'Relation ref is required.')
  // Takes sets and clears alike. The rows are a finished array before the first is tombstoned, so
  // the loop does not write under an open query.
  const changes = listChanges(connection, projectId, relationRef)
  if (changes.length === 0) throw refusal('gone', `Unknown relation ref: ${relationRef}`)
  for (const { id } of changes) tombstoneEntity(connection, 'asset_relation_changes', id, env)
  rebuildRelationProjection(connection, projectId, [relationRef], env)
}

/**
 * Callers append one more condition, so the project id is bound first and their own value second.
 */
const CHANGES = `SELECT ${COLUMNS} FROM asset_relation_changes WHERE deleted_at IS NULL AND project_id = ?`

function findChange(connection: Connection, projectId: string, id: string): RelationChange | null {
  const row = statement(connection, `${CHANGES} AND id = ?`).get(projectId, id) as RelationChange | undefined
  return row ?? null
}

const listChanges = (connection: Connection, projectId: string, relationRef: string): RelationChange[] =>
  statement(connection, `${CHANGES} AND relation_ref = ?`).all(projectId, relationRef) as RelationChange[]

/** The last record of the story that says what the relation is, also when a later one has ended it. */
function findLatestSet(
  connection: Connection,
  projectId: string,
  relationRef: string,
): RelationChange | undefined {
  // The query gives no order, so the story's order has to be made before the search from the end.
  // With a set in chapter 2, a set in chapter 5 and a clear in chapter 8, the answer is the set of
  // chapter 5.
  const changes = listChanges(connection, projectId, relationRef)
  const places = readChapterPlaces(connection, projectId, changes)
  return inStoryOrder(places, changes).findLast(({ action }) => action === 'set')
}

/**
 * For callers that cannot go on without a `set`. `checkSet` uses the lenient search instead,
 * because a derived ref may have no record yet.
 */
function requireLatestSet(connection: Connection, projectId: string, relationRef: string): RelationChange {
  const latest = findLatestSet(connection, projectId, relationRef)
  if (!latest) throw refusal('gone', `Unknown relation ref: ${relationRef}`)
  return latest
}
