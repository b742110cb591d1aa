import {
  EVENT_INVOLVED_RELATION_TYPE,
  MAX_LAYER_RELATIONS,
  type RelationChange,
  type RelationSummary,
} from '../../../shared/story/index.ts'
import { type ChapterPlace, requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { foldRecords } from '../facts/index.ts'
import { distinctIds } from '../given-text.ts'
import { type Projection, writeProjection } from './projection.ts'

export const COLUMNS = `
  id, project_id AS projectId, relation_ref AS relationRef, source_asset_id AS sourceAssetId,
  target_asset_id AS targetAssetId, relation_type AS relationType, action, description,
  source_chapter_id AS sourceChapterId, created_at AS createdAt, updated_at AS updatedAt`

/** A relation as it holds at some chapter. */
interface HoldingRelation {
  relationRef: string
  projectId: string
  sourceAssetId: string
  targetAssetId: string
  relationType: string
  description: string | null
  sourceChapterId: string | null
}

const CHANGES = `SELECT ${COLUMNS} FROM asset_relation_changes WHERE deleted_at IS NULL AND project_id = @projectId`

function fold(
  connection: Connection,
  projectId: string,
  rows: RelationChange[],
  before?: ChapterPlace,
): HoldingRelation[] {
  const keyOf = ({ relationRef }: (typeof rows)[number]) => relationRef
  return foldRecords(connection, projectId, rows, keyOf, { before }).holding.map((row) => ({
    relationRef: row.relationRef,
    projectId: row.projectId,
    sourceAssetId: row.sourceAssetId,
    targetAssetId: row.targetAssetId,
    relationType: row.relationType,
    description: row.description,
    sourceChapterId: row.sourceChapterId,
  }))
}

/** All relations of the novel that hold before a chapter. */
export const readRelationsAtOrder = (
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
): HoldingRelation[] =>
  fold(connection, projectId, statement(connection, CHANGES).all({ projectId }) as RelationChange[], before)

/**
 * The relations of one asset that hold before a chapter, without those whose other end is deleted. Each end has an
 * index of its own; asked for with OR, the database would read all relations of the novel.
 */
export function readRelationsForAssetAtOrder(
  connection: Connection,
  projectId: string,
  assetId: string,
  before: ChapterPlace,
): HoldingRelation[] {
  const rows = statement(
    connection,
    `${CHANGES} AND source_asset_id = @assetId UNION ${CHANGES} AND target_asset_id = @assetId`,
  ).all({ projectId, assetId }) as RelationChange[]
  const isLive = statement(connection, 'SELECT 1 FROM assets WHERE id = ? AND deleted_at IS NULL')
  return fold(connection, projectId, rows, before).filter(
    ({ sourceAssetId, targetAssetId }) => isLive.get(sourceAssetId) && isLive.get(targetAssetId),
  )
}

/** What these are to each other before a chapter; not who of them took part in what. */
export function readBondsAtOrder(
  connection: Connection,
  projectId: string,
  assetIds: readonly string[],
  before: ChapterPlace,
): HoldingRelation[] {
  // Events are the source of who took part in them: found by its source, a main character has few rows.
  const rows = statement(
    connection,
    `${CHANGES} AND source_asset_id IN (SELECT value FROM json_each(@assetIds))
       AND +target_asset_id IN (SELECT value FROM json_each(@assetIds)) AND relation_type <> @type`,
  ).all({
    projectId,
    assetIds: JSON.stringify(assetIds),
    type: EVENT_INVOLVED_RELATION_TYPE,
  }) as RelationChange[]
  return fold(connection, projectId, rows, before)
}

/** Who and what took part in these events, as far as it is known before a chapter; and in which others they took part. */
export function readInvolvementAtOrder(
  connection: Connection,
  projectId: string,
  eventIds: readonly string[],
  before: ChapterPlace,
): HoldingRelation[] {
  const touching = (end: 'source' | 'target') =>
    `${CHANGES} AND ${end}_asset_id IN (SELECT value FROM json_each(@eventIds)) AND relation_type = @type`
  const rows = statement(connection, `${touching('source')} UNION ${touching('target')}`).all({
    projectId,
    eventIds: JSON.stringify(eventIds),
    type: EVENT_INVOLVED_RELATION_TYPE,
  }) as RelationChange[]
  return fold(connection, projectId, rows, before)
}

const projection: Projection<HoldingRelation> = {
  table: 'asset_relation_current',
  keyOf: ({ relationRef }) => relationRef,
  keyColumns: ['relation_ref'],
  columns: {
    relation_ref: (relation) => relation.relationRef,
    project_id: (relation) => relation.projectId,
    source_asset_id: (relation) => relation.sourceAssetId,
    target_asset_id: (relation) => relation.targetAssetId,
    relation_type: (relation) => relation.relationType,
    description: (relation) => relation.description,
    source_chapter_id: (relation) => relation.sourceChapterId,
  },
}

const STORED = `
  SELECT relation_ref AS relationRef, project_id AS projectId, source_asset_id AS sourceAssetId,
    target_asset_id AS targetAssetId, relation_type AS relationType, description,
    source_chapter_id AS sourceChapterId
  FROM asset_relation_current WHERE project_id = ?`

/** Brings the projection in line with the ledger: for these relations, or for the whole novel. */
export function rebuildRelationProjection(
  connection: Connection,
  givenProjectId: string,
  relationRefs: readonly string[] = [],
  env: Env = systemEnv,
): void {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const refs = distinctIds(relationRefs)
  const changes = refs.length
    ? refs.flatMap((relationRef) =>
        statement(connection, `${CHANGES} AND relation_ref = @relationRef`).all({ projectId, relationRef }),
      )
    : statement(connection, CHANGES).all({ projectId })
  const stored = refs.length
    ? refs.flatMap((ref) => statement(connection, `${STORED} AND relation_ref = ?`).all(projectId, ref))
    : statement(connection, STORED).all(projectId)
  const wanted = fold(connection, projectId, changes as RelationChange[])
  writeProjection(connection, projection, stored as HoldingRelation[], wanted, env.now())
}

const SUMMARIES = `
  SELECT relations.relation_ref AS id, relations.source_asset_id AS sourceAssetId,
    relations.target_asset_id AS targetAssetId, source.name AS sourceAssetName, target.name AS targetAssetName,
    relations.relation_type AS relationType, coalesce(relations.description, '') AS description,
    relations.source_chapter_id AS sourceChapterId, relations.updated_at AS updatedAt
  FROM asset_relation_current relations
  JOIN assets source ON source.id = relations.source_asset_id AND source.deleted_at IS NULL
  JOIN assets target ON target.id = relations.target_asset_id AND target.deleted_at IS NULL`

/**
 * Who took part in an event is told where that event stands in the middle. Main characters take part in thousands, among
 * which nobody would find whom they are married to.
 */
const IS_BOND = '(relations.relation_type <> @involved OR @eventId IN (source.id, target.id))'

/** The event in the middle, if one asset alone stands there. */
const findEvent = (connection: Connection, [assetId, ...others]: readonly string[]): string | null =>
  others.length > 0
    ? null
    : ((statement(connection, "SELECT id FROM assets WHERE id = ? AND type = 'event'")
        .pluck()
        .get(assetId) as string | undefined) ?? null)

/** Of more relations than are shown those among people stay. */
const PEOPLE_FIRST = "(source.type = 'character') + (target.type = 'character') DESC, relations.relation_ref"

type SummaryRow = Omit<RelationSummary, 'label' | 'weight' | 'tags' | 'metadata' | 'createdAt'>

const toSummary = (row: SummaryRow): RelationSummary => ({
  ...row,
  label: row.relationType,
  weight: 1,
  tags: [],
  metadata: {},
  createdAt: row.updatedAt,
})

/** One step of the relation graph: what touches any of these assets now, up to `MAX_LAYER_RELATIONS`. */
export function listCurrentRelationSummaries(
  connection: Connection,
  givenProjectId: string,
  assetIds: readonly string[],
  relationTypes: readonly string[] = [],
): { truncated: boolean; relations: RelationSummary[] } {
  if (assetIds.length === 0) return { truncated: false, relations: [] }
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const types = distinctIds(relationTypes)
  const touching = (end: 'source' | 'target') =>
    `SELECT relation_ref FROM asset_relation_current
     WHERE project_id = @projectId AND ${end}_asset_id IN (SELECT value FROM json_each(@assetIds))`
  const rows = statement(
    connection,
    `${SUMMARIES} WHERE relations.relation_ref IN (${touching('source')} UNION ${touching('target')})
     ${types.length ? 'AND relations.relation_type IN (SELECT value FROM json_each(@types))' : `AND ${IS_BOND}`}
     ORDER BY ${PEOPLE_FIRST} LIMIT ${MAX_LAYER_RELATIONS + 1}`,
  ).all({
    projectId,
    assetIds: JSON.stringify(assetIds),
    types: JSON.stringify(types),
    eventId: findEvent(connection, assetIds),
    involved: EVENT_INVOLVED_RELATION_TYPE,
  }) as SummaryRow[]
  return {
    truncated: rows.length > MAX_LAYER_RELATIONS,
    relations: rows.slice(0, MAX_LAYER_RELATIONS).map(toSummary),
  }
}

/** What touches one asset now: in this novel, or in any when none is named. */
export function listCurrentRelationSummariesForAsset(
  connection: Connection,
  givenAssetId: string,
  projectId: string | null = null,
): RelationSummary[] {
  const assetId = requireText(givenAssetId, 'Asset id is required.')
  const rows = statement(
    connection,
    `${SUMMARIES} WHERE relations.relation_ref IN (
       SELECT relation_ref FROM asset_relation_current WHERE source_asset_id = @assetId
       UNION SELECT relation_ref FROM asset_relation_current WHERE target_asset_id = @assetId
     ) AND (@projectId IS NULL OR relations.project_id = @projectId) AND ${IS_BOND}
     ORDER BY ${PEOPLE_FIRST} LIMIT ${MAX_LAYER_RELATIONS}`,
  ).all({
    assetId,
    projectId,
    eventId: findEvent(connection, [assetId]),
    involved: EVENT_INVOLVED_RELATION_TYPE,
  }) as SummaryRow[]
  return rows.map(toSummary)
}
