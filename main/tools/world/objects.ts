/*
 * Finds the things that the assistant changes by handle, and makes sure that a change rests on
 * what the model last saw. Each kind has a finder that gives a revision and a view. resolveObjects
 * turns handles into objects with the revision known to the model, and assertCurrent compares
 * these with the database. If they differ, a ChangedObjectsError carries the objects to
 * refuseAsChanged, which shows their present state and records it under new refs for the next try.
 */
import {
  DocumentError,
  enqueueToolObservation,
  observeObject,
  resolveHandle,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { ToolInstance } from '../../assistant/record/index.ts'
import { type Connection, LocalDataWriteError, statement } from '../../runtime/index.ts'
import { getAgentSkillById } from '../../skills/index.ts'
import { findPlotline, findProjectAsset, readMemoryRevision } from '../../story/index.ts'
import { withoutIds } from '../catalogue/observe.ts'
import { skillRevision } from '../skills/revision.ts'
import { readRelationshipAggregate } from '../story/relationship-aggregate.ts'
import { noteShownProfile, readAssetProfile } from './assets/profile.ts'
import { baselineRevision } from './relationships/baseline.ts'
import { noteSeenText, outlineText } from './whole-texts.ts'

/** What the assistant changes by handle. */
type WorldKind =
  | 'project'
  | 'asset'
  | 'relationship'
  | 'relationship-history'
  | 'plotline'
  | 'proposal'
  | 'volume'
  | 'chapter'
  | 'memory'
  | 'skill'

/**
 * A remembered state, not a live one: revision is what was known when the object was resolved, and
 * is compared with the database later.
 */
export interface WorldObject {
  kind: WorldKind
  id: string
  /** Another one after any change of what an author sees of it. */
  revision: string
  /** Only its last part counts, the one behind the dot: whatever else has changed stays as it is. */
  isPart?: boolean
}

/** Whether something still is as it was known, as far as that counts. */
export const isAsKnown = ({ revision, isPart }: Pick<WorldObject, 'revision' | 'isPart'>, now: string) =>
  isPart ? partOf(now) === partOf(revision) : now === revision

/**
 * "7.3" gives "3", so "7.3" and "9.3" count as the same part. Without a dot, lastIndexOf gives -1
 * and the whole string is compared.
 */
const partOf = (revision: string): string => revision.slice(revision.lastIndexOf('.') + 1)

/** Something that stays as it is, and that a change speaks of. */
export interface NamedObject extends Pick<WorldObject, 'kind' | 'id'> {
  name: string
}

/**
 * Revisions from rows are numbers and remembered ones are strings, so they go through String
 * before a comparison. view is a function because most checks need only the revision.
 */
interface Current {
  revision: string | number
  /** What the model is shown when it has changed. */
  view(): object
}

type Find = (connection: Connection, projectId: string, id: string, scope: ToolScope) => Current | undefined

/**
 * Builds a finder from one query. The query must name its revision column "version"; every other
 * column it selects is shown to the model as it is.
 */
const rowOf =
  (sql: string): Find =>
  (connection, projectId, id) => {
    const row = statement(connection, sql).get({ projectId, id }) as { version: number } | undefined
    if (!row) return undefined
    const { version: revision, ...view } = row
    return { revision, view: () => view }
  }

const OWN_MEMORY = 'SELECT 1 FROM agent_memories WHERE id = ? AND project_id = ?'

/**
 * Most finders leave out deleted rows. A deleted proposal is still found, but its revision goes
 * from 0 to its deleted_at, so it counts as changed rather than unavailable.
 */
const FINDERS: Record<WorldKind, Find> = {
  project: rowOf(
    `SELECT version, title, genre, description, estimated_word_count AS estimatedWordCount
     FROM projects WHERE id = @id AND deleted_at IS NULL`,
  ),
  asset(connection, projectId, id) {
    // Settles that the asset belongs to this novel. The query for its version goes by id alone and
    // relies on that.
    if (!findProjectAsset(connection, projectId, id)) return undefined
    const revision = connection.prepare('SELECT version FROM assets WHERE id = ?').pluck().get(id) as number
    return { revision, view: () => readAssetProfile(connection, projectId, id, true)! }
  },
  relationship(connection, projectId, id) {
    const revision = baselineRevision(connection, projectId, id)
    // Only null means that there is none; a test for truthiness would also drop a revision of 0.
    return revision === null ? undefined : { revision, view: () => relationView(connection, id) }
  },
  'relationship-history'(connection, projectId, id, scope) {
    const { revision } = readRelationshipAggregate(connection, scope, projectId, id)
    return { revision, view: () => relationView(connection, id) }
  },
  plotline(connection, projectId, id) {
    const line = findPlotline(connection, id)
    // Covers two cases: with no plotline the left side is undefined, and with one of another novel
    // the ids differ.
    if (line?.projectId !== projectId) return undefined
    const { name, version: revision, intentSummary, priority, tags } = line
    return { revision, view: () => ({ name, intentSummary, priority, tags }) }
  },
  proposal: rowOf(
    `SELECT coalesce(deleted_at, 0) AS version, suggested_name AS name FROM plotline_proposals
     WHERE id = @id AND project_id = @projectId`,
  ),
  volume: rowOf(
    `SELECT version, title, summary, estimated_word_count AS estimatedWordCount FROM outline_nodes
     WHERE id = @id AND project_id = @projectId AND node_type = 'volume' AND deleted_at IS NULL`,
  ),
  chapter: rowOf(
    `SELECT version, order_index AS number, title, outline_summary AS summary,
       estimated_word_count AS estimatedWordCount
     FROM chapters WHERE id = @id AND project_id = @projectId AND deleted_at IS NULL`,
  ),
  memory(connection, projectId, id) {
    // An empty projectId stands for no novel, and then the memory is looked for among the user's
    // own. Within a novel, its ownership is checked first.
    if (projectId && !statement(connection, OWN_MEMORY).get(id, projectId)) return undefined
    const memory = readMemoryRevision(connection, projectId ? 'project' : 'user', id)
    return memory ? { revision: memory.baseRevision, view: () => ({ content: memory.content }) } : undefined
  },
  skill(connection, _projectId, id, scope) {
    const skill = getAgentSkillById(connection, id, scope.language)
    if (!skill) return undefined
    const { name, description, bodyMarkdown: body } = skill
    // References are shown by name and description only.
    const references = skill.references.map((one) => ({ name: one.name, description: one.description }))
    return { revision: skillRevision(skill), view: () => ({ name, description, body, references }) }
  },
}

/**
 * The names are joined in from the assets, so a renamed asset appears under its present name.
 */
const relationView = (connection: Connection, relationRef: string) =>
  connection
    .prepare(
      `SELECT source.name AS sourceName, target.name AS targetName, relation_type AS relationType, description
       FROM asset_relation_current JOIN assets source ON source.id = source_asset_id
         JOIN assets target ON target.id = target_asset_id
       WHERE relation_ref = ?`,
    )
    .get(relationRef) as object

/** Undefined for what is deleted, or of another novel. */
export const findCurrent = (
  connection: Connection,
  scope: ToolScope,
  projectId: string | null,
  { kind, id }: Pick<WorldObject, 'kind' | 'id'>,
): Current | undefined => {
  try {
    // Without a novel the finders get an empty string, which the memory finder takes as a sign of
    // its own.
    return FINDERS[kind](connection, projectId ?? '', id, scope)
  } catch (error) {
    // Some lookups report a missing object by throwing. That becomes undefined, like a missing
    // row; other errors go on.
    if (error instanceof DocumentError && error.code === 'DOCUMENT_NOT_FOUND') return undefined
    throw error
  }
}

/** Whether the author still calls it so. */
export function isStillCalled(
  connection: Connection,
  scope: ToolScope,
  projectId: string | null,
  { name, ...object }: NamedObject,
): boolean {
  const now = findCurrent(connection, scope, projectId, object)?.view() as { name?: string; title?: string }
  // Some views have a name, others a title. What is gone has neither, so undefined never equals
  // the name and the answer is false.
  return (now?.name ?? now?.title) === name
}

/** Some of what a call would change is no longer what its model, or its author, has seen. */
export class ChangedObjectsError extends Error {
  override name = 'ChangedObjectsError'

  constructor(
    readonly projectId: string | null,
    readonly objects: readonly Pick<WorldObject, 'kind' | 'id'>[],
    /** What the model hears, where it is something else than that they changed. */
    readonly reason?: string,
  ) {
    super('The objects changed.')
  }
}

/** What these handles stand for, as long as it still is what the model was shown. */
export function resolveObjects(
  connection: Connection,
  scope: ToolScope,
  projectId: string | null,
  kind: WorldKind,
  handles: readonly string[],
  {
    isPart = false,
    isKnown,
  }: { isPart?: boolean; isKnown?: (object: { id: string; view: object }) => boolean } = {},
): WorldObject[] {
  const objects = handles.map((handle) => {
    const { id, version } = resolveHandle(connection, scope, handle, kind)
    // isKnown lets a caller accept the present view although the handle is older. With a handle at
    // version 3 and the object at 5, accepting it gives revision "5" and the check below passes;
    // otherwise "3" stays and is refused as changed.
    const now = isKnown && findCurrent(connection, scope, projectId, { kind, id })
    const revision = now && isKnown({ id, view: now.view() }) ? String(now.revision) : version
    return { kind, id, revision, ...(isPart && { isPart }) }
  })
  assertCurrent(connection, scope, projectId, objects)
  return objects
}

export function assertCurrent(
  connection: Connection,
  scope: ToolScope,
  projectId: string | null,
  objects: readonly WorldObject[],
): void {
  // A missing object ends the check at once. Changed ones are collected first, so that the model
  // is shown all of them in one answer.
  const changed = objects.filter((object) => {
    const now = findCurrent(connection, scope, projectId, object)
    if (!now)
      throw new DocumentError(
        'OBJECT_UNAVAILABLE',
        `This ${object.kind} is unavailable in the current novel.`,
      )
    return !isAsKnown(object, String(now.revision))
  })
  if (changed.length) throw new ChangedObjectsError(projectId, changed)
}

/** Shows the model what is there now, so that it can propose its change anew. Whatever else went wrong goes on. */
export async function refuseAsChanged(
  scope: ToolScope,
  call: ToolInstance,
  error: unknown,
  message: string,
): Promise<never> {
  // A failed write carries its reason inside.
  const changed = error instanceof LocalDataWriteError ? error.cause : error
  // Throws the error as it came, not its cause, so callers further up still see the failed write.
  if (!(changed instanceof ChangedObjectsError)) throw error
  const { projectId, objects, reason = message } = changed
  // The state is read again here, as it may have moved on since the error was thrown.
  const items = await enqueueToolObservation(scope, (connection) =>
    objects.flatMap(({ kind, id }) => {
      const now = findCurrent(connection, scope, projectId, { kind, id })
      // What has been deleted meanwhile can't be shown, so items may be shorter than objects, or
      // empty.
      if (!now) return []
      // Ties the new ref to the revision read just now. A retry with it passes unless the object
      // changes once more.
      const ref = observeObject(connection, scope, kind, id, now.revision)
      const view = now.view()
      // Showing a profile or an outline here counts as the model having seen it, so it is noted
      // for this call as well. A missing summary is noted as empty text.
      if (kind === 'asset') noteShownProfile(connection, call, view as Parameters<typeof noteShownProfile>[2])
      if (kind === 'chapter' || kind === 'volume')
        noteSeenText(connection, call, outlineText(id, (view as { summary: string | null }).summary ?? ''))
      return { ref, ...(withoutIds(view, scope.language) as object) }
    }),
  )
  throw new DocumentError('CONFLICT', reason, { modelView: { items } })
}
