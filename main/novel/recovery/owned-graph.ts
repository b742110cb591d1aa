import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import {
  entityIdOf,
  type EntityTable,
  findNewestOperation,
  forgetEntityOperations,
  getVaultOwner,
  keyConditionOf,
  keyValuesOf,
  noteEntityChange,
  readKnownCopy,
  recordEntityCreate,
} from '../../sync/outbox/index.ts'
import { type TouchedFacts } from '../ports.ts'

/** Ledger rows that name the chapter whose settlement made them. */
export const CHAPTER_LEDGER_TABLES = [
  'asset_relation_changes',
  'asset_state_deltas',
  'claim_stance_changes',
  'event_awareness_changes',
  'plotline_effects',
] as const satisfies EntityTable[]

const SETTLED_HERE = 'source_chapter_id = @chapterId'
const EFFECTS_HERE = 'SELECT id FROM plotline_effects WHERE source_chapter_id = @chapterId'

/** Not what the author has since made a place or a person: its former detail is still there. */
const EVENTS = "SELECT id FROM assets WHERE type = 'event'"

/**
 * What a chapter's settlement brought into the story, and how to find it: this goes with the chapter. A
 * table comes after those that its rows refer to, so that a restore can insert them in this order.
 */
const chapterPredicates = {
  assets: `type = 'event' AND id IN (SELECT asset_id FROM asset_event_details WHERE ${SETTLED_HERE})`,
  asset_event_details: `${SETTLED_HERE} AND asset_id IN (${EVENTS})`,
  asset_relation_changes: SETTLED_HERE,
  asset_state_deltas: SETTLED_HERE,
  claim_stance_changes: SETTLED_HERE,
  event_awareness_changes: SETTLED_HERE,
  plotline_effects: SETTLED_HERE,
  plotline_promises: `opened_effect_id IN (${EFFECTS_HERE})`,
} as const satisfies Partial<Record<EntityTable, string>>

export type OwnedTable = keyof typeof chapterPredicates
export type StoredRow = Record<string, unknown>
export type RecoveryGraph = Record<OwnedTable, StoredRow[]>

export const OWNED_TABLES = Object.keys(chapterPredicates) as OwnedTable[]

export const EMPTY_GRAPH = Object.fromEntries(
  OWNED_TABLES.map((table) => [table, []]),
) as unknown as RecoveryGraph

const TOLD_EVENT = `SELECT source_chapter_id FROM asset_event_details JOIN assets ON assets.id = asset_id
  WHERE asset_id = ? AND type = 'event'`

/** What finds the chapter that owns a row of a table; its parameter is the row's id. */
const tellerQueries = {
  ...Object.fromEntries(
    CHAPTER_LEDGER_TABLES.map((table) => [table, `SELECT source_chapter_id FROM ${table} WHERE id = ?`]),
  ),
  assets: TOLD_EVENT,
  asset_event_details: TOLD_EVENT,
  plotline_promises: `SELECT source_chapter_id FROM plotline_promises AS promise
    JOIN plotline_effects AS effect ON effect.id = opened_effect_id WHERE promise.id = ?`,
} as Partial<Record<EntityTable, string>>

/** Whether a row that is deleted here only went with its chapter, and was not deleted by itself. */
export function wentWithChapter(connection: Connection, table: EntityTable, id: string): boolean {
  const teller = tellerQueries[table]
  if (!teller) return false
  const find = `SELECT 1 FROM chapters WHERE deleted_at IS NOT NULL AND id = (${teller})`
  return (
    statement(connection, find).get(id) !== undefined &&
    !readKnownCopy(connection, getVaultOwner(connection) ?? '', table, id).isDeleted &&
    findNewestOperation(connection, table, id) !== 'delete'
  )
}

const DELETED_WITH_NOVEL = `(
  SELECT novel.deleted_at FROM projects AS novel JOIN chapters ON novel.id = project_id WHERE chapters.id = @chapterId)`

/**
 * The live rows that a chapter owns, whole, by table. What only lies in the trash because the novel does would live with it: whoever
 * keeps a copy of the chapter wants that, too.
 */
export function captureRecoveryGraph(
  connection: Connection,
  chapterId: string,
  { withTrashOfNovel = false } = {},
): RecoveryGraph {
  const read = (table: OwnedTable) => {
    const isThere = withTrashOfNovel
      ? `(${table}.deleted_at IS NULL OR ${table}.deleted_at = ${DELETED_WITH_NOVEL})`
      : 'deleted_at IS NULL'
    return connection
      .prepare(`SELECT * FROM ${table} WHERE ${isThere} AND ${chapterPredicates[table]}`)
      .all({ chapterId }) as StoredRow[]
  }
  return Object.fromEntries(OWNED_TABLES.map((table) => [table, read(table)])) as RecoveryGraph
}

/** Promises that other chapters made and this one paid off. */
export function captureExternalPayoffs(connection: Connection, chapterId: string): StoredRow[] {
  return connection
    .prepare(
      `SELECT * FROM plotline_promises
       WHERE deleted_at IS NULL AND paid_off_effect_id IN (${EFFECTS_HERE} AND deleted_at IS NULL)
         AND opened_effect_id NOT IN (${EFFECTS_HERE})`,
    )
    .all({ chapterId }) as StoredRow[]
}

/**
 * Takes back what the chapter brought into the story, and answers what that touches. Nothing is queued for the cloud copy,
 * and what was is forgotten: every device does this by itself when the chapter's deletion reaches it. So no version rises,
 * or the rows could never be had again if the chapter lives on elsewhere.
 */
export function retractChapterOwnedGraph(
  connection: Connection,
  chapterId: string,
  env: Env = systemEnv,
): TouchedFacts {
  const graph = captureRecoveryGraph(connection, chapterId)
  const now = env.now()
  for (const table of OWNED_TABLES) {
    const retract = connection.prepare(`UPDATE ${table} SET deleted_at = ? WHERE ${keyConditionOf(table)}`)
    for (const row of graph[table]) {
      const entityId = entityIdOf(table, row)
      retract.run(now, ...keyValuesOf(table, entityId))
      forgetEntityOperations(connection, table, entityId)
      noteEntityChange(connection, table, row)
    }
  }
  return touchedBy(connection, graph)
}

/**
 * The chapter lives on: what it tells is back, too, as far as the cloud still has it, and with it what `unsent` holds.
 * Whatever was deleted by itself stays so.
 */
export function reviveChapterOwnedGraph(
  connection: Connection,
  chapterId: string,
  unsent: RecoveryGraph,
  env: Env = systemEnv,
): TouchedFacts {
  const owner = getVaultOwner(connection) ?? ''
  for (const table of OWNED_TABLES) {
    const gone = connection
      .prepare(`SELECT * FROM ${table} WHERE deleted_at IS NOT NULL AND ${chapterPredicates[table]}`)
      .all({ chapterId }) as StoredRow[]
    const revive = connection.prepare(`UPDATE ${table} SET deleted_at = NULL WHERE ${keyConditionOf(table)}`)
    const unsentIds = new Set(unsent[table].map((row) => entityIdOf(table, row)))
    for (const row of gone) {
      const id = entityIdOf(table, row)
      const { confirmedVersion, isDeleted } = readKnownCopy(connection, owner, table, id)
      const queued = findNewestOperation(connection, table, id)
      const isKnown = confirmedVersion > 0 ? !isDeleted : unsentIds.has(id)
      // What is on its way to the cloud will live there.
      const isWanted = queued ? queued !== 'delete' : isKnown
      if (!isWanted) continue
      revive.run(...keyValuesOf(table, id))
      if (!queued && confirmedVersion < (row.version as number))
        recordEntityCreate(connection, table, id, env)
      else noteEntityChange(connection, table, row)
    }
  }
  return touchedBy(connection, captureRecoveryGraph(connection, chapterId))
}

const TOLD = 'source_chapter_id IN (SELECT value FROM json_each(@chapterIds))'

/**
 * All that these chapters tell, or have told before it was taken back: once one of them has come, gone or moved, something
 * else of it may hold. With an event that a chapter brought, everything about it counts.
 */
export function readFactsToldBy(
  connection: Connection,
  projectId: string,
  chapterIds: readonly string[],
): TouchedFacts {
  const told = { projectId, chapterIds: JSON.stringify(chapterIds) }
  const relations = `SELECT DISTINCT relation_ref FROM asset_relation_changes WHERE ${TOLD}`
  const states = `
    SELECT asset_id AS assetId, facet FROM asset_state_deltas WHERE ${TOLD}
    UNION SELECT asset_id, facet FROM asset_state_deltas
    WHERE project_id = @projectId AND asset_id IN (SELECT asset_id FROM asset_event_details WHERE ${TOLD})`
  return {
    relationRefs: statement(connection, relations).pluck().all(told) as string[],
    states: statement(connection, states).all(told) as TouchedFacts['states'],
  }
}

/** Of an event that is gone nothing holds any more, whichever chapter told it. */
function touchedBy(connection: Connection, graph: RecoveryGraph): TouchedFacts {
  const ofEvents = connection
    .prepare(
      `SELECT asset_id, facet FROM asset_state_current WHERE asset_id IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(graph.assets.map(({ id }) => id))) as StoredRow[]
  return {
    relationRefs: graph.asset_relation_changes.map((change) => change.relation_ref as string),
    states: [...graph.asset_state_deltas, ...ofEvents].map((state) => ({
      assetId: state.asset_id as string,
      facet: state.facet as string,
    })),
  }
}
